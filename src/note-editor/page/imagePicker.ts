/*
 * Puts a file input into the editor page, uploads the image chosen with it and posts each stage to
 * the app. One request at a time is kept in `active`: `open` creates it, `send` marks it as
 * uploading, and `finish` clears it and reports how it ended. Delayed steps and uploads hold on to
 * their own request and compare it with `active`, so a late result can't end a newer request.
 * `open` becomes available on `window` once the install function has run.
 */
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
/**
 * Counts from `open` and keeps running during the upload. `finish` clears it.
 */
const WATCHDOG_MS = 120_000
const UPLOAD_TIMEOUT_MS = 45_000
/**
 * Some systems don't let a script open the file picker. After this time the app is told that the user has to tap the
 * button.
 */
const FALLBACK_MS = 800
/** Some systems fire the `change` event only after the editor page has regained the focus. */
const CHANGE_EVENT_DELAY_MS = 700

interface Request {
  id: string
  /**
   * Copied from the config in `open`, so that every report names the session in which the request
   * began.
   */
  authSessionVersion: number
  isUploading: boolean
  /**
   * Set when the page loses the focus or gets hidden, which is the only sign of an open picker. It
   * prevents the delayed `fallback` report and lets a later `focus` event count as closing the
   * picker.
   */
  hasPickerOpened: boolean
  watchdog: ReturnType<typeof setTimeout>
  upload?: AbortController
}

type Outcome = Pick<NoteImagePickerPayload, 'status' | 'url' | 'message' | 'statusCode'>

/**
 * The nearly transparent input fills the whole bar, so a tap on the bar lands on the input itself
 * and opens the picker without a script.
 */
const style = `
#tandeo-note-image-fallback { position: fixed; z-index: 2147483646; right: 16px; bottom: 16px; left: 16px; display: flex; align-items: center; justify-content: center; min-height: 54px; padding: 0 12px; box-sizing: border-box; border-radius: 16px; background: var(--tandeo-note-ink); box-shadow: 0 10px 28px rgb(0 0 0 / 22%); color: var(--tandeo-note-ground); font-size: 15px; font-weight: 600; text-align: center; }
#tandeo-note-image-fallback[hidden] { display: none; }
#tandeo-note-image-fallback input { position: absolute; inset: 0; width: 100%; height: 100%; opacity: 0.001; cursor: pointer; }
.ProseMirror img { display: block; max-width: 100%; height: auto; margin: 10px 0; border-radius: 14px; }
`

/** `Headers` ignores case, so that no header is sent twice. */
function headersFor(config: NoteImagePickerRuntimeConfig): Headers {
  const headers = new Headers(config.clientContextHeaders)
  headers.set('Accept', 'application/json')
  // An empty value counts as missing here: the context header wins, then `config.locale`, then
  // `ru`.
  headers.set('x-locale', headers.get('x-locale') || config.locale || 'ru')
  if (config.fingerprint) headers.set('x-fingerprint', config.fingerprint)
  if (config.accessToken) headers.set('Authorization', `Bearer ${config.accessToken}`)
  return headers
}

async function readReply(response: Response): Promise<Record<string, unknown>> {
  // Parsing the text separately turns an empty or non-JSON body into `{}`, so a failed upload
  // still reports its status code.
  const text = await response.text()
  try {
    const reply: unknown = JSON.parse(text)
    return typeof reply === 'object' && reply !== null ? (reply as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * Resolves with an `error` outcome if the server refuses the image, but rejects on a network
 * failure, an abort or a missing URL. `send` turns these rejections into outcomes too.
 */
async function upload(
  file: File,
  config: NoteImagePickerRuntimeConfig,
  signal: AbortSignal,
): Promise<Outcome> {
  const form = new FormData()
  form.append('file', file, file.name || `note-image-${Date.now()}.jpg`)
  // `headersFor` sets no `Content-Type`, because `fetch` derives it from the form, including the
  // multipart boundary.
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
  // Empty strings are skipped: `{imageUrl: '', url: ' /a.png '}` gives `/a.png`.
  const url = (textOf(reply.imageUrl) || textOf(reply.fileUrl) || textOf(reply.url)).trim()
  if (!url) throw new Error('Uploaded image URL is missing')
  return {status: 'success', url}
}

/** Installs the picker, which uploads the image that the user selects. Every step is reported to the app. */
function installImagePicker(initialConfig: NoteImagePickerRuntimeConfig, texts: ImagePickerTexts) {
  // A second installation would add another bar and another set of listeners, so only the config
  // is replaced.
  if (window.__tandeoNoteImagePicker?.version === VERSION) {
    window.__tandeoNoteImagePicker.updateConfig(initialConfig)
    return
  }
  let config = initialConfig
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

  const report = ({id, authSessionVersion}: Request, outcome: Outcome) =>
    postToApp('tandeo-note-image-picker', {requestId: id, authSessionVersion, ...outcome})

  // Ends the active request at most once, because `active` is cleared before the report and later
  // calls return early. Emptying the input lets the same file trigger `change` again next time.
  function finish(outcome: Outcome) {
    if (!active) return
    const finished = active
    active = undefined
    clearTimeout(finished.watchdog)
    bar.hidden = true
    input.value = ''
    report(finished, outcome)
  }

  /** Runs `step` after a delay, unless the request has ended or is uploading by then. */
  function runAfterDelay(request: Request, ms: number, step: () => void) {
    setTimeout(() => {
      if (active === request && !request.isUploading) step()
    }, ms)
  }

  async function send(file: File) {
    const request = active
    if (!request) return
    // From here on, a press outside the bar and the steps of `runAfterDelay` no longer cancel the
    // request.
    request.isUploading = true
    bar.hidden = true
    const controller = new AbortController()
    request.upload = controller
    // The abort makes `upload` reject, and the aborted signal then selects the timeout text.
    const limit = setTimeout(() => controller.abort(), UPLOAD_TIMEOUT_MS)
    const outcome = await upload(file, config, controller.signal).catch(
      (error: unknown): Outcome => ({
        status: 'error',
        message: controller.signal.aborted
          ? texts.timeout
          : (error instanceof Error && error.message) || texts.failed,
      }),
    )
    clearTimeout(limit)
    // Ignore the outcome if another image request has started meanwhile.
    if (active === request) finish(outcome)
  }

  input.addEventListener('change', () => {
    const file = input.files?.[0]
    if (file) void send(file)
    else finish({status: 'cancelled'})
  })
  input.addEventListener('cancel', () => finish({status: 'cancelled'}))

  // A press outside the bar cancels the request. Otherwise the bar would cover the text until the watchdog hides it.
  document.addEventListener(
    'pointerdown',
    ({target}) => {
      if (!active?.isUploading && !bar.contains(target as Node)) finish({status: 'cancelled'})
    },
    true,
  )

  const markPickerOpened = () => {
    if (active && !active.isUploading) active.hasPickerOpened = true
  }
  window.addEventListener('blur', markPickerOpened)
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) markPickerOpened()
  })
  window.addEventListener('focus', () => {
    if (!active?.hasPickerOpened) return
    // A returning focus may mean that the picker was closed without a choice. If a file arrives
    // within the delay, `send` has set `isUploading` and this step is skipped.
    runAfterDelay(active, CHANGE_EVENT_DELAY_MS, () => {
      if (!input.files?.length) finish({status: 'cancelled'})
    })
  })

  window.__tandeoNoteImagePicker = {
    version: VERSION,
    open(id) {
      // The previous request gets its final report before the new one replaces it.
      finish({status: 'cancelled'})
      const request: Request = {
        id,
        authSessionVersion: config.authSessionVersion,
        isUploading: false,
        hasPickerOpened: false,
        watchdog: setTimeout(() => finish({status: 'cancelled'}), WATCHDOG_MS),
      }
      active = request
      input.value = ''
      bar.hidden = false
      report(request, {status: 'started'})
      try {
        input.click()
      } catch {
        // The request stays active and the bar visible, so the user can still tap it.
        report(request, {status: 'fallback'})
        return
      }
      runAfterDelay(request, FALLBACK_MS, () => {
        if (!request.hasPickerOpened) report(request, {status: 'fallback'})
      })
    },
    updateConfig(next) {
      // A new session ends the request. The upload is aborted first, because `finish` clears
      // `active`. Within the same session only the config changes, and an image chosen later is
      // sent with the new one.
      if (active && active.authSessionVersion !== next.authSessionVersion) {
        active.upload?.abort()
        finish({status: 'cancelled'})
      }
      config = next
    },
  }
}

window.__tandeoInstallImagePicker = installImagePicker
