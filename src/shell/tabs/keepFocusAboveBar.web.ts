/** A browser scrolls no further than to the window's edge, where the bar and the AI button float. */
export function keepFocusAboveBar() {
  const rules = new CSSStyleSheet()
  rules.insertRule('#root :focus-visible {scroll-margin-block: 12px 184px}')
  document.adoptedStyleSheets.push(rules)
}
