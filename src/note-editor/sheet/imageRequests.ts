import type {Clock} from '@/platform/types'
import {noteEditorCopy} from '../copy'
import {createOpenNoteImagePickerJS} from '../kit/imagePickerScripts'
import type {NoteImagePickerPayload} from '../kit/messages'
import {insertWhenEditable} from '../kit/insertWhenEditable'
import type {EditorHandle} from '../kit/types'

const PICKER_TIMEOUT_MS = 125_000

interface ImageRequestOptions {
  clock: Clock
  editor: EditorHandle
  /** Called when an upload in the editor page failed because the session has expired. */
  renewSession: () => void
}

interface ImageRequest {
  id: string
  timer: unknown
  resolve: () => void
  reject: (error: Error) => void
}

/**
 * Creates requests for an image, which the user selects in the editor page, one at a time. The image is inserted at the
 * page's current cursor, because a position saved here would be outdated after the next edit.
 */
export function createImageRequests({clock, editor, renewSession}: ImageRequestOptions) {
  let pending: ImageRequest | null = null

  function settle(end: (request: ImageRequest) => void) {
    if (!pending) return
    const request = pending
    pending = null
    clock.clearTimeout(request.timer)
    end(request)
  }
  const fail = (message: string) => settle(({reject}) => reject(new Error(message)))

  return {
    /** Resolves when the image is inserted or the user has cancelled. Rejects with a message for the user. */
    request: () =>
      new Promise<void>((resolve, reject) => {
        if (pending) {
          reject(new Error(noteEditorCopy.imagePickerBusy))
          return
        }
        const random = Math.random().toString(36).slice(2, 8)
        pending = {
          id: `note-image-${clock.now()}-${random}`,
          timer: clock.setTimeout(() => fail(noteEditorCopy.imagePickerTimeout), PICKER_TIMEOUT_MS),
          resolve,
          reject,
        }
        editor.injectJS(createOpenNoteImagePickerJS(pending.id))
      }),
    /** Handles the editor page's answer. */
    answer({requestId, status, url, message, statusCode}: NoteImagePickerPayload) {
      if (requestId !== pending?.id) return
      if (status === 'success' && url) {
        settle(({resolve}) => {
          void insertWhenEditable(editor, () => editor.setImage(url)).then(() => resolve())
        })
      } else if (status === 'cancelled') settle(({resolve}) => resolve())
      else if (status === 'error') {
        if (statusCode === 401) renewSession()
        fail(message || noteEditorCopy.imageAddFailed)
      }
    },
    end: () => fail(noteEditorCopy.imageAddFailed),
  }
}
