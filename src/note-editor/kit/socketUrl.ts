import {getRealtimeSocketUrl} from '@/data/sync/socketUrl'
import {NOTE_COLLABORATION_NAMESPACE} from './collaboration'

export const normalizeNoteCollaborationSocketUrl = (url: string): string =>
  url.replace(/\/+$/, '').replace(/\/(ws|notes-collaboration)$/, '') + NOTE_COLLABORATION_NAMESPACE

/** Returns the URL of the socket that syncs shared notes. */
export const getNoteCollaborationSocketUrl = (apiUrl: string, override?: string | null): string =>
  normalizeNoteCollaborationSocketUrl(getRealtimeSocketUrl(apiUrl, [override]))
