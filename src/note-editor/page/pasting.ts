import {Extension} from '@tiptap/core'

/** Text from a web page brings that page's colours along, and black on black nobody can read. */
export const PastedColors = Extension.create({
  name: 'pastedColors',
  transformPastedHTML(html) {
    // Copied from a note, where somebody chose the colours.
    if (html.includes('data-pm-slice')) return html
    const page = new DOMParser().parseFromString(html, 'text/html')
    for (const element of page.querySelectorAll<HTMLElement>('[style]'))
      element.style.removeProperty('color')
    return page.body.innerHTML
  },
})
