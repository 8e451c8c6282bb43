/**
 * Adds a scroll margin for focused elements, because browsers only scroll them to the window's edge, where
 * the tab bar and the AI button would cover them.
 */
export function keepFocusAboveBar() {
  const rules = new CSSStyleSheet()
  rules.insertRule('#root :focus-visible {scroll-margin-block: 12px 184px}')
  document.adoptedStyleSheets.push(rules)
}
