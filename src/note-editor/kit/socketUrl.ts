import {getRealtimeSocketUrl} from '@/data/sync/socketUrl'
import {NOTE_COLLABORATION_NAMESPACE} from './collaboration'

export const normalizeNoteCollaborationSocketUrl = (url: string): string =>
  url.replace(/\/+$/, '').replace(/\/(ws|notes-collaboration)$/, '') + NOTE_COLLABORATION_NAMESPACE

/** Where shared notes are kept in step. */
export const getNoteCollaborationSocketUrl = (apiUrl: string, override?: string | null): string =>
  normalizeNoteCollaborationSocketUrl(getRealtimeSocketUrl(apiUrl, [override]))
