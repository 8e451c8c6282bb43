/*
 * Lets demo notes be written as short lines with light markup and converts them for the note
 * editor. The builders only store the lines in all languages; `localize` has to pick one before
 * `documentOf` can read the markup and produce the node tree together with its plain text.
 */
import type {Localized, LocalizedText} from './localize'

/** A block of a demo note. `documentOf` converts it to the format of the note editor. */
export interface Block {
  /**
   * The list names are also the node types in the finished document, so renaming one changes the
   * output.
   */
  type: 'paragraph' | 'heading' | 'bulletList' | 'orderedList' | 'taskList'
  /**
   * The markup is part of each translation: a "+" or a pair of `**` missing in one language is
   * missing only there.
   */
  lines: readonly LocalizedText[]
}

const blockOf =
  (type: Block['type']) =>
  (...lines: LocalizedText[]): Block => ({type, lines})

export const paragraph = blockOf('paragraph')
export const heading = blockOf('heading')
export const bullets = blockOf('bulletList')
export const steps = blockOf('orderedList')
/** An item that starts with "+" is checked. */
export const checklist = blockOf('taskList')

/** "Plain, **strong** and plain again" */
const inline = (line: string) =>
  line
    .split('**')
    .map((text, index) => ({type: 'text', ...(index % 2 === 1 && {marks: [{type: 'bold'}]}), text}))
    .filter(({text}) => text !== '')

/**
 * Runs on paragraphs and all lists, not just checklists, so a line there cannot begin with a
 * visible plus.
 */
const withoutTick = (line: string) => line.replace(/^\+/, '')

/**
 * The tick goes first, then `**` is split. "**In short:** take" gives an empty part, the bold "In
 * short:" and " take"; the empty one is dropped only after the odd index has marked the bold part.
 */
const paragraphNode = (line: string) => ({type: 'paragraph', content: inline(withoutTick(line))})

/**
 * Returns an array because paragraphs and headings become one node per line, while a list is a
 * single node around its items.
 */
function nodesOf({type, lines}: Localized<Block>): object[] {
  if (type === 'paragraph') return lines.map(paragraphNode)
  if (type === 'heading')
    return lines.map(line => ({type, attrs: {level: 2}, content: inline(line)}))
  // `checked` is read from the raw line, before `paragraphNode` removes the plus.
  const items = lines.map(line => ({
    type: type === 'taskList' ? 'taskItem' : 'listItem',
    ...(type === 'taskList' && {attrs: {checked: line.startsWith('+')}}),
    content: [paragraphNode(line)],
  }))
  return [{type, content: items}]
}

/**
 * `text` repeats the lines without markup, one per row. No blocks give an empty `content` and an
 * empty string.
 */
export const documentOf = (blocks: readonly Localized<Block>[]) => ({
  content: {type: 'doc', content: blocks.flatMap(nodesOf)},
  text: blocks
    .flatMap(({lines}) => lines)
    .map(line => withoutTick(line).replaceAll('**', ''))
    .join('\n'),
})
