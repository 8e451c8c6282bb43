import type {AppLocale} from '@/i18n/locale'
import {editorStyle} from './editorStyle'
import {toScriptLiteral} from './toScriptLiteral'
import type {EditorSetup} from './setup'

interface EditorPageParts {
  /** The editor page's `lang` attribute, which screen readers use for pronunciation. */
  language: AppLocale
  /** The editor page's script, `editorCode`. */
  code: string
  setup: EditorSetup
  /** Styles for the first frame. The app can replace each of them later by its tag. */
  styles: readonly [tag: string, css: string][]
  /** Ends with "/". Relative URLs in the note are resolved against it. */
  baseUrl: string
}

const attribute = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;')

/**
 * Returns a Content Security Policy that prevents scripts in a note from running: a script needs this load's nonce.
 * Images, audio and video may come from any server; all other requests only go to the service.
 */
function buildContentSecurityPolicy({setup, baseUrl}: EditorPageParts) {
  const service = new URL(baseUrl).origin
  return [
    `default-src 'none'`,
    `script-src 'nonce-${setup.nonce}'`,
    `style-src 'unsafe-inline'`,
    'img-src http: https: data: blob:',
    'media-src http: https: blob:',
    'font-src data:',
    `connect-src ${service} ${service.replace(/^http/, 'ws')}`,
  ].join('; ')
}

/** Returns the whole HTML of the editor page. */
export const editorHtml = (parts: EditorPageParts): string => `<!DOCTYPE html>
<html lang="${parts.language}">
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=1, user-scalable=no">
<meta http-equiv="Content-Security-Policy" content="${buildContentSecurityPolicy(parts)}">
<base href="${attribute(parts.baseUrl)}" target="_blank">
<style>${editorStyle}</style>
${parts.styles.map(([tag, css]) => `<style data-tag="${tag}">${css}</style>`).join('\n')}
<title>Tandeo note editor</title>
<script nonce="${parts.setup.nonce}">window.__tandeoEditor = ${toScriptLiteral(parts.setup)}</script>
<script type="module" nonce="${parts.setup.nonce}">${parts.code}</script>
</head>
<body><div id="root"></div></body>
</html>`
