/*
 * Turns note and project data into the card's details line, avatar padding and chip colors,
 * without keeping state.
 */
import {formatNoteAudioDuration, getNoteAudioMetadata} from '@/data/model/audioMetadata'
import {normalizeNoteText} from '@/data/model/noteContent'
import type {Note, Workspace} from '@/data/types'
import {hexToRgb} from '@/ui/theme/hexColors'
import type {ThemePalette} from '@/ui/theme/palettes'
import {notesScreenCopy} from '../copy'

/** Returns a recording's source, number of participants and duration. */
export function formatRecordingDetails(note: Note): string {
  // A note without audio metadata still reaches the duration fallbacks. `||` also skips a duration
  // of 0.
  const {source, participantCount, duration} = getNoteAudioMetadata(note) ?? {}
  return [
    normalizeNoteText(source),
    participantCount ? notesScreenCopy.participantsShort(participantCount) : '',
    formatNoteAudioDuration(duration || note.audioDuration || note.recordingDuration),
  ]
    .filter(Boolean)
    .join(' · ')
}

/** Returns the right padding that keeps a recording's text clear of the avatars. */
export function getParticipantsInset(collaboratorCount: number): number {
  if (collaboratorCount === 0) return 0
  if (collaboratorCount === 1) return 34
  // Counts the digits of the number beyond the first collaborator: 11 gives "10" and 68, while 101
  // gives "100" and 68 + 7 = 75.
  const digits = String(collaboratorCount - 1).length
  return 68 + 7 * Math.max(0, digits - 2)
}

export function getChipColors(
  {color, bgColor}: Pick<Workspace, 'color' | 'bgColor'>,
  {muted, cream}: ThemePalette,
): {text: string; background: string} {
  // "#0af" gives the background "rgba(0, 170, 255, 0.14)". An unparsable color is still used for
  // the text, over cream.
  const text = color || muted
  const paint = hexToRgb(text)
  return {text, background: bgColor || (paint ? `rgba(${paint.join(', ')}, 0.14)` : cream)}
}
