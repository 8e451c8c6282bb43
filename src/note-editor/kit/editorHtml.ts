import type {AppLocale} from '@/i18n/locale'
import {editorStyle} from './editorStyle'
import {toScriptLiteral} from './toScriptLiteral'
import type {EditorSetup} from './setup'

interface EditorPageParts {
  /** In which a screen reader speaks. */
  language: AppLocale
  /** The page's program: `editorCode`. */
  code: string
  setup: EditorSetup
  /** There from the first frame on; the app replaces them by their tags. */
  styles: readonly [tag: string, css: string][]
  /** With a "/" at the end. Addresses in the note count from here. */
  baseUrl: string
}

const attribute = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;')

/**
 * Whatever a note says, nothing in it runs: only scripts with this load's mark do. Pictures and recordings
 * may come from anywhere, all else from the service alone.
 */
function policyFor({setup, baseUrl}: EditorPageParts) {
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

/** The page in which a note is edited, in one text. */
export const editorHtml = (parts: EditorPageParts): string => `<!DOCTYPE html>
<html lang="${parts.language}">
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=1, user-scalable=no">
<meta http-equiv="Content-Security-Policy" content="${policyFor(parts)}">
<base href="${attribute(parts.baseUrl)}" target="_blank">
<style>${editorStyle}</style>
${parts.styles.map(([tag, css]) => `<style data-tag="${tag}">${css}</style>`).join('\n')}
<title>Tandeo note editor</title>
<script nonce="${parts.setup.nonce}">window.__tandeoEditor = ${toScriptLiteral(parts.setup)}</script>
<script type="module" nonce="${parts.setup.nonce}">${parts.code}</script>
</head>
<body><div id="root"></div></body>
</html>`
