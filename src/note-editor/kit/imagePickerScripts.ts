import {systemCopy} from '@/i18n/systemCopy'
import {NOTE_IMAGE_PICKER_MESSAGE} from './messages'
import {toScriptLiteral} from './toScriptLiteral'

/** The configuration with which the editor page uploads images itself. */
export interface NoteImagePickerRuntimeConfig {
  apiUrl: string
  locale: string
  clientContextHeaders: Record<string, string>
  fingerprint: string | null
  accessToken: string | null
  authSessionVersion: number
}

export interface ImagePickerTexts {
  pick: string
  tapToPick: string
  timeout: string
  failed: string
}

/**
 * Returns a script that installs the image picker in the editor page, or updates its configuration if it is installed.
 */
export function createNoteImagePickerRuntimeJS(config: NoteImagePickerRuntimeConfig): string {
  const {pick, tapToPick, timeout, failed} = systemCopy.imagePicker
  const texts: ImagePickerTexts = {pick, tapToPick, timeout, failed}
  const given = {...config, apiUrl: config.apiUrl.replace(/\/$/, '')}
  return `(() => { window.__tandeoInstallImagePicker(${toScriptLiteral(given)}, ${toScriptLiteral(texts)}); return true })()`
}

export function createOpenNoteImagePickerJS(requestId: string): string {
  const failure = {
    type: NOTE_IMAGE_PICKER_MESSAGE,
    payload: {requestId, status: 'error', message: systemCopy.imagePicker.notReady},
  }
  return `(() => {
  if (window.__tandeoNoteImagePicker) window.__tandeoNoteImagePicker.open(${toScriptLiteral(requestId)})
  else if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(JSON.stringify(${toScriptLiteral(failure)}))
  return true
})()`
}
