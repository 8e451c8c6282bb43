/** A browser scrolls no further than to the window's edge, and there lies the floating bar. */
export function keepFocusAboveBar() {
  const rules = new CSSStyleSheet()
  rules.insertRule('#root :focus-visible {scroll-margin-block: 12px 112px}')
  document.adoptedStyleSheets.push(rules)
}
