import type {ImagePickerTexts, NoteImagePickerRuntimeConfig} from '../kit/imagePickerScripts'
import type {NoteImagePickerPayload} from '../kit/messages'
import {postToApp} from './channel'

interface ImagePicker {
  version: number
  open: (requestId: string) => void
  updateConfig: (config: NoteImagePickerRuntimeConfig) => void
}

declare global {
  interface Window {
    __tandeoNoteImagePicker?: ImagePicker
    __tandeoInstallImagePicker: (
      config: NoteImagePickerRuntimeConfig,
      texts: ImagePickerTexts,
    ) => void
  }
}

const VERSION = 1
const WATCHDOG_MS = 120_000
const UPLOAD_LIMIT_MS = 45_000
/** A script may open the file chooser only on some systems; after this it is up to the user's finger. */
const FALLBACK_MS = 800
/** Some systems tell of the chosen file only after the page has the focus back. */
const RETURN_MS = 700

interface Request {
  id: string
  authSessionVersion: number
  isUploading: boolean
  hasSeenPicker: boolean
  watchdog: ReturnType<typeof setTimeout>
  upload?: AbortController
}

type Outcome = Pick<NoteImagePickerPayload, 'status' | 'url' | 'message' | 'statusCode'>

const style = `
#tandeo-note-image-fallback { position: fixed; z-index: 2147483646; right: 16px; bottom: 16px; left: 16px; display: flex; align-items: center; justify-content: center; min-height: 54px; padding: 0 12px; box-sizing: border-box; border-radius: 16px; background: var(--tandeo-note-ink); box-shadow: 0 10px 28px rgb(0 0 0 / 22%); color: var(--tandeo-note-ground); font-size: 15px; font-weight: 600; text-align: center; }
#tandeo-note-image-fallback[hidden] { display: none; }
#tandeo-note-image-fallback input { position: absolute; inset: 0; width: 100%; height: 100%; opacity: 0.001; cursor: pointer; }
.ProseMirror img { display: block; max-width: 100%; height: auto; margin: 10px 0; border-radius: 14px; }
`

/** Every name once, whatever its case. */
function headersFor(config: NoteImagePickerRuntimeConfig): Headers {
  const headers = new Headers(config.clientContextHeaders)
  headers.set('Accept', 'application/json')
  headers.set('x-locale', headers.get('x-locale') || config.locale || 'ru')
  if (config.fingerprint) headers.set('x-fingerprint', config.fingerprint)
  if (config.accessToken) headers.set('Authorization', `Bearer ${config.accessToken}`)
  return headers
}

async function readReply(response: Response): Promise<Record<string, unknown>> {
  const text = await response.text()
  try {
    const reply: unknown = JSON.parse(text)
    return typeof reply === 'object' && reply !== null ? (reply as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

async function upload(
  file: File,
  config: NoteImagePickerRuntimeConfig,
  signal: AbortSignal,
): Promise<Outcome> {
  const form = new FormData()
  form.append('file', file, file.name || `note-image-${Date.now()}.jpg`)
  const response = await fetch(`${config.apiUrl}/notes/image`, {
    method: 'POST',
    headers: headersFor(config),
    body: form,
    credentials: 'omit',
    signal,
  })
  const reply = await readReply(response)
  if (!response.ok)
    return {
      status: 'error',
      message: textOf(reply.message) || `Image upload failed (${response.status})`,
      statusCode: response.status,
    }
  const url = (textOf(reply.imageUrl) || textOf(reply.fileUrl) || textOf(reply.url)).trim()
  if (!url) throw new Error('Uploaded image URL is missing')
  return {status: 'success', url}
}

/** Lets the user choose an image and uploads it; the app learns of every step. */
function installImagePicker(first: NoteImagePickerRuntimeConfig, texts: ImagePickerTexts) {
  if (window.__tandeoNoteImagePicker?.version === VERSION) {
    window.__tandeoNoteImagePicker.updateConfig(first)
    return
  }
  let config = first
  let active: Request | undefined

  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  input.setAttribute('aria-label', texts.pick)
  const bar = document.createElement('div')
  bar.id = 'tandeo-note-image-fallback'
  bar.hidden = true
  bar.append(texts.tapToPick, input)
  const rules = document.createElement('style')
  rules.id = 'tandeo-note-image-picker-style'
  rules.textContent = style
  document.head.append(rules)
  document.body.append(bar)

  const tell = ({id, authSessionVersion}: Request, outcome: Outcome) =>
    postToApp('tandeo-note-image-picker', {requestId: id, authSessionVersion, ...outcome})

  function finish(outcome: Outcome) {
    if (!active) return
    const finished = active
    active = undefined
    clearTimeout(finished.watchdog)
    bar.hidden = true
    input.value = ''
    tell(finished, outcome)
  }

  /** Runs later, unless the request has ended or gone on by then. */
  function later(request: Request, ms: number, step: () => void) {
    setTimeout(() => {
      if (active === request && !request.isUploading) step()
    }, ms)
  }

  async function send(file: File) {
    const request = active
    if (!request) return
    request.isUploading = true
    bar.hidden = true
    const controller = new AbortController()
    request.upload = controller
    const limit = setTimeout(() => controller.abort(), UPLOAD_LIMIT_MS)
    const outcome = await upload(file, config, controller.signal).catch(
      (error: unknown): Outcome => ({
        status: 'error',
        message: controller.signal.aborted
          ? texts.timeout
          : (error instanceof Error && error.message) || texts.failed,
      }),
    )
    clearTimeout(limit)
    // Another request may have begun meanwhile.
    if (active === request) finish(outcome)
  }

  input.addEventListener('change', () => {
    const file = input.files?.[0]
    if (file) void send(file)
    else finish({status: 'cancelled'})
  })
  input.addEventListener('cancel', () => finish({status: 'cancelled'}))

  // Whoever goes on writing wants no image any more, and the bar would stand in the way for minutes.
  document.addEventListener(
    'pointerdown',
    ({target}) => {
      if (!active?.isUploading && !bar.contains(target as Node)) finish({status: 'cancelled'})
    },
    true,
  )

  const seePicker = () => {
    if (active && !active.isUploading) active.hasSeenPicker = true
  }
  window.addEventListener('blur', seePicker)
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) seePicker()
  })
  window.addEventListener('focus', () => {
    if (!active?.hasSeenPicker) return
    later(active, RETURN_MS, () => {
      if (!input.files?.length) finish({status: 'cancelled'})
    })
  })

  window.__tandeoNoteImagePicker = {
    version: VERSION,
    open(id) {
      finish({status: 'cancelled'})
      const request: Request = {
        id,
        authSessionVersion: config.authSessionVersion,
        isUploading: false,
        hasSeenPicker: false,
        watchdog: setTimeout(() => finish({status: 'cancelled'}), WATCHDOG_MS),
      }
      active = request
      input.value = ''
      bar.hidden = false
      tell(request, {status: 'started'})
      try {
        input.click()
      } catch {
        tell(request, {status: 'fallback'})
        return
      }
      later(request, FALLBACK_MS, () => {
        if (!request.hasSeenPicker) tell(request, {status: 'fallback'})
      })
    },
    updateConfig(next) {
      if (active && active.authSessionVersion !== next.authSessionVersion) {
        active.upload?.abort()
        finish({status: 'cancelled'})
      }
      config = next
    },
  }
}

window.__tandeoInstallImagePicker = installImagePicker
