import {Extension} from '@tiptap/core'
import {Fragment, type Node, Slice} from '@tiptap/pm/model'
import {Plugin} from '@tiptap/pm/state'
import type {NoteContent} from '@/data/types'
import {readText} from './documentText'

/**
 * Replaces a table by one line per row. Notes have no tables, and the editor would run the text of all cells together.
 */
function flattenTable(table: HTMLTableElement) {
  const lines = [...table.rows].map(row => {
    const line = table.ownerDocument.createElement('div')
    for (const cell of row.cells) line.append(...cell.childNodes, ' ')
    return line
  })
  table.replaceWith(...lines)
}

const CHECKBOX = 'input[type="checkbox"], [role="checkbox"]'

/**
 * Converts a list with checkboxes to the editor's checklist. Each program writes checkboxes in its own way, and the
 * editor ignores them.
 */
function convertChecklist(list: HTMLUListElement | HTMLOListElement) {
  const items = [...list.children].filter(child => child instanceof HTMLLIElement)
  const boxes = items.map(item =>
    item.matches(CHECKBOX)
      ? item
      : [...item.querySelectorAll(CHECKBOX)].find(box => box.closest('li') === item),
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

/** Converts pasted HTML to what a note can contain. */
function cleanPastedHtml(html: string) {
  const page = new DOMParser().parseFromString(html, 'text/html')
  // Nested tables first.
  for (const table of [...page.querySelectorAll('table')].toReversed()) flattenTable(table)
  for (const list of page.querySelectorAll<HTMLUListElement | HTMLOListElement>('ul, ol'))
    convertChecklist(list)
  // Black text would be unreadable in the dark theme.
  for (const element of page.querySelectorAll<HTMLElement>('[style]'))
    element.style.removeProperty('color')
  // Mail programs write an empty line like this.
  for (const line of page.querySelectorAll('div:has(> br:only-child)'))
    if (line.textContent === '') line.replaceWith(page.createElement('p'))
  // Office programs refer to image files on the local computer.
  for (const image of page.querySelectorAll('img:not([src^="http" i])')) image.remove()
  return page.body.innerHTML
}

/**
 * Gives pasted recordings a new ID if the note already contains theirs. Otherwise deleting one could delete the other.
 */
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

/** Converts content that is pasted from or copied to other programs. */
export const Pasting = Extension.create({
  name: 'pasting',
  // Content copied from a note needs no conversion.
  transformPastedHTML: html => (html.includes('data-pm-slice') ? html : cleanPastedHtml(html)),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        /** Returns one paragraph per line, including empty lines, which the editor drops by default. */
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
        // Dragging moves a recording instead of copying it, so it keeps its ID.
        transformPasted: (slice, {state, dragging}) =>
          dragging?.move ? slice : assignNewAudioIds(slice, state.doc),
        clipboardTextSerializer: ({content}) =>
          readText({type: 'doc', content: content.toJSON() as NoteContent['content']}),
      },
    }),
  ],
})
