import type {NoteAccessSession} from '../access/noteAccessSession'
import {noteEditorCopy} from '../copy'
import type {NoteCollaborationStatus} from '../kit/messages'
import type {ShareRole} from '../sharing/shareAccess'

interface SheetStatus {
  isDraft: boolean
  isOwner: boolean
  access: Pick<NoteAccessSession, 'status' | 'errorStatus'>
  role: ShareRole | null
  hasEditorFailed: boolean
  isCollaborative: boolean
  collaborationStatus: NoteCollaborationStatus
}

export interface StatusLine {
  text: string
  isError: boolean
  /** Whether to show a button that checks access again. */
  canRetry?: boolean
}

function accessText(errorStatus: number | null): string {
  const {collab, accessUnavailable} = noteEditorCopy
  if (errorStatus === 401) return collab.loginRequired
  if (errorStatus === 403 || errorStatus === 404) return collab.noAccess
  return errorStatus === 423 ? collab.locked : accessUnavailable
}

/** Returns the most important status or error of the open note, or null. */
export function getStatusLine(sheet: SheetStatus): StatusLine | null {
  const {isDraft, isOwner, access, role, isCollaborative, collaborationStatus} = sheet
  const {collab, checkingAccess} = noteEditorCopy
  const isGuest = !isDraft && !isOwner
  if (isGuest && (access.status === 'error' || access.status === 'revoked')) {
    return {text: accessText(access.errorStatus), isError: true, canRetry: true}
  }
  if (sheet.hasEditorFailed) return {text: collab.editorError, isError: true}
  if (isGuest && access.status === 'pending') return {text: checkingAccess, isError: false}
  if (access.status === 'ready' && role === 'viewer') return {text: collab.readonly, isError: false}
  if (isCollaborative && collaborationStatus === 'error') {
    return {text: collab.connectionError, isError: true}
  }
  if (isCollaborative && collaborationStatus === 'disconnected') {
    return {text: collab.disconnected, isError: false}
  }
  return null
}
