/** Adds the app's CSS to the editor page, or replaces earlier CSS with the same tag. */

export function injectCss({css, tag}: {css: string; tag: string}) {
  const known = document.head.querySelector<HTMLStyleElement>(
    `style[data-tag="${CSS.escape(tag)}"]`,
  )
  const style = known ?? document.head.appendChild(document.createElement('style'))
  style.dataset.tag = tag
  if (style.textContent !== css) style.textContent = css
}

let nonce = ''

/** The Content Security Policy only allows scripts with this nonce. */
export const setScriptNonce = (value: string) => void (nonce = value)

export function injectScript(script: string) {
  const element = document.createElement('script')
  element.nonce = nonce
  element.textContent = script
  document.head.append(element)
  element.remove()
}
