import {Extension} from '@tiptap/core'
import {Fragment, type Node, Slice} from '@tiptap/pm/model'
import {Plugin} from '@tiptap/pm/state'
import type {NoteContent} from '@/data/types'
import {readText} from './documentText'

/** A note has no tables: their rows become lines, or all their words would run together. */
function openTable(table: HTMLTableElement) {
  const lines = [...table.rows].map(row => {
    const line = table.ownerDocument.createElement('div')
    for (const cell of row.cells) line.append(...cell.childNodes, ' ')
    return line
  })
  table.replaceWith(...lines)
}

const BOX = 'input[type="checkbox"], [role="checkbox"]'

/** Other programs draw the boxes of a checklist each in their own way; by itself the editor takes them for nothing. */
function keepBoxes(list: HTMLUListElement | HTMLOListElement) {
  const items = [...list.children].filter(child => child instanceof HTMLLIElement)
  const boxes = items.map(item =>
    item.matches(BOX)
      ? item
      : [...item.querySelectorAll(BOX)].find(box => box.closest('li') === item),
  )
  if (boxes.every(box => !box)) return
  for (const [index, item] of items.entries()) {
    const box = boxes[index]
    item.dataset.type = 'taskItem'
    item.dataset.checked = String(
      box?.hasAttribute('checked') || box?.getAttribute('aria-checked') === 'true',
    )
    if (box !== item) box?.remove()
  }
  const checklist = list.ownerDocument.createElement('ul')
  checklist.dataset.type = 'taskList'
  checklist.append(...items)
  list.replaceWith(checklist)
}

/** What is copied from a web page comes with more than a note can show. */
function cleanPage(html: string) {
  const page = new DOMParser().parseFromString(html, 'text/html')
  // The innermost first.
  for (const table of [...page.querySelectorAll('table')].toReversed()) openTable(table)
  for (const list of page.querySelectorAll<HTMLUListElement | HTMLOListElement>('ul, ol'))
    keepBoxes(list)
  // Black would stay black in the dark theme.
  for (const element of page.querySelectorAll<HTMLElement>('[style]'))
    element.style.removeProperty('color')
  // An empty line of a mail.
  for (const line of page.querySelectorAll('div:has(> br:only-child)'))
    if (line.textContent === '') line.replaceWith(page.createElement('p'))
  // Office programs name files of the computer that they run on.
  for (const image of page.querySelectorAll('img:not([src^="http" i])')) image.remove()
  return page.body.innerHTML
}

/** A recording that is copied beside itself gets an id of its own, or deleting one could take the other. */
export function assignNewAudioIds({content, openStart, openEnd}: Slice, note: Node): Slice {
  const taken = new Set<unknown>()
  note.descendants(({attrs}) => void taken.add(attrs.id))
  const rename = (nodes: Fragment): Fragment =>
    Fragment.from(
      nodes.content.map(node => {
        let id: unknown = node.attrs.id
        if (typeof id !== 'string') return node.copy(rename(node.content))
        while (taken.has(id)) id = `${String(id)}-copy`
        taken.add(id)
        return node.type.create({...node.attrs, id}, node.content, node.marks)
      }),
    )
  return new Slice(rename(content), openStart, openEnd)
}

/** What other programs and a note give each other. */
export const Pasting = Extension.create({
  name: 'pasting',
  // Copied from a note, it is whole already.
  transformPastedHTML: html => (html.includes('data-pm-slice') ? html : cleanPage(html)),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        /** Line by line with the empty ones, which by itself the editor leaves out. */
        clipboardTextParser(text, $context) {
          const {schema} = $context.doc.type
          const lines = text
            .split(/\r\n?|\n/)
            .map(line =>
              schema.node(
                'paragraph',
                null,
                line ? schema.text(line, $context.marks()) : undefined,
              ),
            )
          return Slice.maxOpen(Fragment.from(lines))
        },
        // What is dragged elsewhere in the note is no copy.
        transformPasted: (slice, {state, dragging}) =>
          dragging?.move ? slice : assignNewAudioIds(slice, state.doc),
        clipboardTextSerializer: ({content}) =>
          readText({type: 'doc', content: content.toJSON() as NoteContent['content']}),
      },
    }),
  ],
})
