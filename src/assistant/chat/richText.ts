/**
 * Parses the subset of Markdown that the assistant's answers use. Everything else is shown
 * unchanged.
 */

export interface Span {
  text: string
  isBold: boolean
}

export type Block =
  | {kind: 'heading'; spans: Span[]}
  | {kind: 'paragraph'; spans: Span[]}
  | {kind: 'row'; marker: string; spans: Span[]}

const BOLD = /(\*\*[^*]+\*\*)/

const readSpans = (text: string): Span[] =>
  text
    .split(BOLD)
    .filter(part => part !== '')
    .map(part =>
      part.startsWith('**') && part.endsWith('**')
        ? {text: part.slice(2, -2), isBold: true}
        : {text: part, isBold: false},
    )

export function readLine(line: string): Block {
  const heading = /^#{1,3}\s+(.*)/.exec(line)
  if (heading) return {kind: 'heading', spans: readSpans(heading[1]!)}
  const row = /^(\d+\.|[-*])\s+(.*)/.exec(line)
  if (!row) return {kind: 'paragraph', spans: readSpans(line)}
  const marker = row[1]!
  return {kind: 'row', marker: marker.endsWith('.') ? marker : '•', spans: readSpans(row[2]!)}
}

/** Returns the lines that aren't blank. Each is one block. */
export const splitLines = (content: string): string[] =>
  content
    .split('\n')
    .map(line => line.trim())
    .filter(line => line !== '')

export const parseRichText = (content: string): Block[] => splitLines(content).map(readLine)
