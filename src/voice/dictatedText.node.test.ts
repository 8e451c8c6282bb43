import {
  beginDictation,
  type DictatedText,
  getFieldText,
  mergeDictatedText,
  mergeTypedText,
} from './dictatedText'

const say = (dictation: DictatedText, ...texts: string[]) =>
  texts.reduce((last, text) => mergeDictatedText(last, text, 'append'), dictation)
const polish = (dictation: DictatedText, text: string) =>
  mergeDictatedText(dictation, text, 'replace')

test.each([
  ['into an empty field', '', ['Раз', 'Два'], 'Раз\nДва'],
  ['under typed text', 'Текст \n', ['Раз', ' Два '], 'Текст\nРаз\nДва'],
  ['of what stands at the end already', 'Сначала вывод ', ['вывод'], 'Сначала вывод '],
  ['of nothing', 'Текст ', ['  '], 'Текст '],
])('a dictation %s', (_situation, typed, pieces, expected) => {
  expect(getFieldText(say(beginDictation(typed), ...pieces))).toBe(expected)
})

test('better wording takes the place of what was dictated, not of what was typed', () => {
  const said = say(beginDictation('About work: '), 'call the bank', 'and Anna')
  const polished = polish(said, 'Call the bank and Anna.')
  expect(getFieldText(polished)).toBe('About work:\nCall the bank and Anna.')
  expect(polish(said, ' ')).toBe(said)
  // The last words are often written down after they were worked in.
  expect(say(polished, 'and Anna')).toBe(polished)
})

test.each([
  ['before it', 'Soon: call the bank', 'Soon:\nCall the bank.'],
  ['after it', 'call the bank today', 'Call the bank. today'],
  ['in it', 'call a bank', 'call a bank'],
  ['in its place', '', ''],
])('what is typed %s while somebody speaks stays', (_place, typed, expected) => {
  const said = say(beginDictation(''), 'call the bank')
  expect(getFieldText(polish(mergeTypedText(said, typed), 'Call the bank.'))).toBe(expected)
})

test('words that follow a change by hand are added, though their better wording is not', () => {
  const changed = mergeTypedText(say(beginDictation(''), 'call the bank'), 'call a bank')
  const said = say(polish(changed, 'Call the bank and Anna.'), 'and Anna')
  expect(getFieldText(said)).toBe('call a bank\nand Anna')
})
