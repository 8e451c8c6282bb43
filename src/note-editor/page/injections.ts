/** Styles and scripts that the app sends after the page has loaded, and again whenever they change. */

export function injectCss({css, tag}: {css: string; tag: string}) {
  const known = document.head.querySelector<HTMLStyleElement>(
    `style[data-tag="${CSS.escape(tag)}"]`,
  )
  const style = known ?? document.head.appendChild(document.createElement('style'))
  style.dataset.tag = tag
  if (style.textContent !== css) style.textContent = css
}

let nonce = ''

/** The page's policy lets only scripts with this mark run. */
export const setScriptNonce = (mark: string) => void (nonce = mark)

export function injectScript(script: string) {
  const element = document.createElement('script')
  element.nonce = nonce
  element.textContent = script
  document.head.append(element)
  element.remove()
}
