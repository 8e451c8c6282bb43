import {
  beginDictation,
  createDictationHandlers,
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
  ['below typed text', 'Текст \n', ['Раз', ' Два '], 'Текст\nРаз\nДва'],
  ['of text that the field already ends with', 'Сначала вывод ', ['вывод'], 'Сначала вывод '],
  ['of blank text', 'Текст ', ['  '], 'Текст '],
])('dictation %s', (_situation, typed, pieces, expected) => {
  expect(getFieldText(say(beginDictation(typed), ...pieces))).toBe(expected)
})

test('improved wording replaces the dictated text but not the typed text', () => {
  const said = say(beginDictation('About work: '), 'call the bank', 'and Anna')
  const polished = polish(said, 'Call the bank and Anna.')
  expect(getFieldText(polished)).toBe('About work:\nCall the bank and Anna.')
  expect(polish(said, ' ')).toBe(said)
  // The transcript of the last words often arrives after the improved wording that contains them.
  expect(say(polished, 'and Anna')).toBe(polished)
})

test.each([
  ['before it', 'Soon: call the bank', 'Soon:\nCall the bank.'],
  ['after it', 'call the bank today', 'Call the bank. today'],
  ['in it', 'call a bank', 'call a bank'],
  ['instead of it', '', ''],
])('text typed %s during dictation is kept', (_place, typed, expected) => {
  const said = say(beginDictation(''), 'call the bank')
  expect(getFieldText(polish(mergeTypedText(said, typed), 'Call the bank.'))).toBe(expected)
})

test('after a manual edit new words are appended, but improved wording is ignored', () => {
  const changed = mergeTypedText(say(beginDictation(''), 'call the bank'), 'call a bank')
  const said = say(polish(changed, 'Call the bank and Anna.'), 'and Anna')
  expect(getFieldText(said)).toBe('call a bank\nand Anna')
})

test.each([
  ['improved wording', 'setText', {text: 'Buy milk'}, [['replace', 'Buy milk']]],
  ['only noise', 'setText', {text: ''}, [['replace', '']]],
  ['a response without text', 'setText', {text: 7}, []],
  ['another tool', 'setTitle', {text: 'Buy milk'}, []],
])('the model sends %s', (_situation, name, values, expected) => {
  const texts: string[][] = []
  createDictationHandlers('setText', (text, mode) => texts.push([mode, text])).onToolCall(
    name,
    values,
  )
  expect(texts).toEqual(expected)
})
