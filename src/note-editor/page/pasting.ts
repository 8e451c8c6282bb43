import {Extension} from '@tiptap/core'

/** A note has no tables: their rows become lines, or all their words would run together. */
function openTable(table: HTMLTableElement) {
  const lines = [...table.rows].map(row => {
    const line = table.ownerDocument.createElement('div')
    for (const cell of row.cells) line.append(...cell.childNodes, ' ')
    return line
  })
  table.replaceWith(...lines)
}

/** What is copied from a web page comes with more than a note can show. */
export const PastedPages = Extension.create({
  name: 'pastedPages',
  transformPastedHTML(html) {
    // Copied from a note.
    if (html.includes('data-pm-slice')) return html
    const page = new DOMParser().parseFromString(html, 'text/html')
    // The innermost first.
    for (const table of [...page.querySelectorAll('table')].toReversed()) openTable(table)
    // Black would stay black in the dark theme.
    for (const element of page.querySelectorAll<HTMLElement>('[style]'))
      element.style.removeProperty('color')
    return page.body.innerHTML
  },
})
