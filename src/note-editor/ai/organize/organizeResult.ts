import {isRecord, UserFacingError} from '@/auth/api/errors'
import {isNoteDocument} from '@/data/model/noteContent'
import type {NoteContent} from '@/data/types'
import {noteAiCopy} from '../copy'
import {pickText, readEnvelope} from '../reading'

export interface NoteOrganizeResult {
  noteId: string
  title: string
  summary: string | null
  content: NoteContent
}

export function normalizeOrganizeResult(
  payload: unknown,
  noteId: string,
  fallbackTitle: string,
): NoteOrganizeResult {
  if (!isRecord(payload)) throw new UserFacingError(noteAiCopy.errors.organizeEmpty)
  const result = readEnvelope(payload)
  const {content} = result
  if (!isNoteDocument(content)) throw new UserFacingError(noteAiCopy.errors.organizeNoContent)
  return {
    noteId: pickText(result, 'noteId', 'id') ?? noteId,
    title: pickText(result, 'title') ?? (fallbackTitle || noteAiCopy.untitled),
    summary: pickText(result, 'summary'),
    content,
  }
}
