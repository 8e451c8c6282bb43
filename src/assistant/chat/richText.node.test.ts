import {type Block, parseRichText} from './richText'

/** Formats a block as "#Title", "•Row" or "1.Row", with bold text in square brackets. */
const formatBlock = (block: Block) =>
  (block.kind === 'heading' ? '#' : block.kind === 'row' ? block.marker : '') +
  block.spans.map(({text, isBold}) => (isBold ? `[${text}]` : text)).join('')

test.each([
  [
    'a whole answer',
    '# Plan\n\n- milk\n* tea\n1. bread\n**Today** only',
    ['#Plan', '•milk', '•tea', '1.bread', '[Today] only'],
  ],
  ['three levels of headings, and no fourth', '### A\n#### B\n#C', ['#A', '#### B', '#C']],
  [
    'marks without a space after them',
    '**bold** word\n-5 degrees\n1.5 hours\n---',
    ['[bold] word', '-5 degrees', '1.5 hours', '---'],
  ],
  ['numbers as they are written', '1. a\n1. b\n12. c', ['1.a', '1.b', '12.c']],
  ['a row of hyphens', '- - -', ['•- -']],
  ['indented rows like the others', '- a\n   - b', ['•a', '•b']],
  ['an incomplete bold span', 'Call **the ba', ['Call **the ba']],
  ['an asterisk inside bold ends', '**a * b**', ['[a * b]']],
  ['nothing but marks', '**\n****', ['[]', '[]']],
  ['nothing', ' \n\n', []],
])('%s', (_situation, content, expected) => {
  expect(parseRichText(content).map(formatBlock)).toEqual(expected)
})
