import {normalizeNoteText} from '@/data/model/noteContent'
import type {Note, Workspace} from '@/data/types'
import {formatNoteAudioDuration, getNoteAudioMetadata} from '@/note-editor/audioMetadata'
import type {ThemePalette} from '@/ui/theme/palettes'
import {notesScreenCopy} from '../copy'

/** What a recording's card says below its title: where it comes from, how many spoke, how long. */
export function getRecordingFacts(note: Note): string {
  const {source, participantCount, duration} = getNoteAudioMetadata(note) ?? {}
  return [
    normalizeNoteText(source),
    participantCount ? notesScreenCopy.participantsShort(participantCount) : '',
    formatNoteAudioDuration(duration ?? note.audioDuration ?? note.recordingDuration),
  ]
    .filter(Boolean)
    .join(' · ')
}

/** How far a recording's text keeps from the card's edge, where the pictures of others lie. */
export function getParticipantsInset(collaboratorCount: number): number {
  if (collaboratorCount === 0) return 0
  if (collaboratorCount === 1) return 34
  const digits = String(collaboratorCount - 1).length
  return 68 + 7 * Math.max(0, digits - 2)
}

/** "#abc" or "#aabbcc" as a light tint; null for anything else. */
function tintOf(color: string): string | null {
  const given = color.replace('#', '').trim()
  const hex = given.length === 3 ? given.replace(/./g, '$&$&') : given
  if (!/^[\da-f]{6}$/i.test(hex)) return null
  const parts = [0, 2, 4].map(at => parseInt(hex.slice(at, at + 2), 16))
  return `rgba(${parts.join(', ')}, 0.14)`
}

export function getChipColors(
  {color, bgColor}: Pick<Workspace, 'color' | 'bgColor'>,
  {muted, cream}: ThemePalette,
): {text: string; background: string} {
  const text = color || muted
  return {text, background: bgColor || (tintOf(text) ?? cream)}
}
