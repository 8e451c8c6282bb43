/** Where the words of a note begin to differ from plain lines. */
export interface Block {
  node: Record<string, unknown>
  lines: readonly string[]
}

/** "Plain, **strong** and plain again" */
const inline = (line: string) =>
  line
    .split('**')
    .map((text, index) => ({type: 'text', ...(index % 2 === 1 && {marks: [{type: 'bold'}]}), text}))
    .filter(({text}) => text !== '')

const plain = (line: string) => line.replaceAll('**', '')
const paragraphNode = (line: string) => ({type: 'paragraph', content: inline(line)})

export const paragraph = (line: string): Block => ({
  node: paragraphNode(line),
  lines: [plain(line)],
})

export const heading = (line: string): Block => ({
  node: {type: 'heading', attrs: {level: 2}, content: inline(line)},
  lines: [plain(line)],
})

const listOf =
  (type: 'bulletList' | 'orderedList') =>
  (...items: string[]): Block => ({
    node: {
      type,
      content: items.map(item => ({type: 'listItem', content: [paragraphNode(item)]})),
    },
    lines: items.map(plain),
  })

export const bullets = listOf('bulletList')
export const steps = listOf('orderedList')

/** A leading "+" ticks the entry. */
export const checklist = (...items: string[]): Block => {
  const texts = items.map(item => item.replace(/^\+/, ''))
  return {
    node: {
      type: 'taskList',
      content: items.map((item, index) => ({
        type: 'taskItem',
        attrs: {checked: item.startsWith('+')},
        content: [paragraphNode(texts[index]!)],
      })),
    },
    lines: texts.map(plain),
  }
}

export const documentOf = (blocks: readonly Block[]) => ({
  content: {type: 'doc', content: blocks.map(({node}) => node)},
  text: blocks.flatMap(({lines}) => lines).join('\n'),
})
