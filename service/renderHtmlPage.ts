import type {ServiceLocale} from './types'

export const escapeHtml = (text: string) =>
  text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)

/** Returns a small page for what must happen in a browser. */
export function renderHtmlPage(locale: ServiceLocale, title: string, content: string) {
  const body = `<!doctype html>
<html lang="${locale}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { max-width: 22rem; margin: 3rem auto; padding: 0 1.25rem }
  h1 { font-size: 1.4rem }
  label { display: block; margin: 1rem 0 }
  input { box-sizing: border-box; width: 100%; padding: .7rem; font: inherit; border: 1px solid #8888; border-radius: .6rem }
  button { padding: .7rem 1.2rem; font: inherit; border: 0; border-radius: .6rem; margin: .5rem .5rem 0 0; cursor: pointer }
  button[value=allow] { background: #e25f12; color: #fff }
</style>
${content}
</html>`
  return {
    status: 200,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      // Another site could lay these buttons invisibly over its own.
      'x-frame-options': 'DENY',
    },
    body,
  }
}
