import type {Clock} from '@/platform/types'
import {noteEditorCopy} from '../copy'
import {createOpenNoteImagePickerJS} from '../kit/imagePickerScripts'
import type {NoteImagePickerPayload} from '../kit/messages'
import {insertWhenEditable} from '../kit/insertWhenEditable'
import type {EditorHandle} from '../kit/types'

const PICKER_TIMEOUT_MS = 125_000

interface ImageNeeds {
  clock: Clock
  editor: EditorHandle
  /** The page's own upload met an expired session. */
  renewSession: () => void
}

interface ImageRequest {
  id: string
  timer: unknown
  resolve: () => void
  reject: (error: Error) => void
}

/**
 * Lets the user choose an image in the page, one at a time, and puts it at the cursor. The page keeps that in
 * its place: a position noted here would be a wrong one after anybody's next letter.
 */
export function createImageRequests({clock, editor, renewSession}: ImageNeeds) {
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
    /** Fails with a text for the user. Resolves, too, when the user chose nothing. */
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
    /** What the page says of the choice. */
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
