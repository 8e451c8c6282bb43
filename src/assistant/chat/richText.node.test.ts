import {type Block, parseRichText} from './richText'

/** "#Title", "•Row" and "1.Row", with bold words between "[" and "]". */
const shown = (block: Block) =>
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
    'marks without a blank after them',
    '**bold** word\n-5 degrees\n1.5 hours\n---',
    ['[bold] word', '-5 degrees', '1.5 hours', '---'],
  ],
  ['numbers as they are written', '1. a\n1. b\n12. c', ['1.a', '1.b', '12.c']],
  ['a row of hyphens', '- - -', ['•- -']],
  ['indented rows like the others', '- a\n   - b', ['•a', '•b']],
  ['a bold span that is still coming', 'Call **the ba', ['Call **the ba']],
  ['an asterisk inside bold ends', '**a * b**', ['[a * b]']],
  ['nothing but marks', '**\n****', ['[]', '[]']],
  ['nothing', ' \n\n', []],
])('%s', (_situation, content, expected) => {
  expect(parseRichText(content).map(shown)).toEqual(expected)
})
