import {createDictationHandlers} from './dictation'

test.each([
  ['improved wording', 'setText', {text: 'Buy milk'}, [['replace', 'Buy milk']]],
  ['only noise', 'setText', {text: ''}, [['replace', '']]],
  ['a response without text', 'setText', {text: 7}, []],
  ['another tool', 'setTitle', {text: 'Buy milk'}, []],
])('%s', (_situation, name, values, expected) => {
  const texts: string[][] = []
  createDictationHandlers('setText', (text, mode) => texts.push([mode, text])).onToolCall(
    name,
    values,
  )
  expect(texts).toEqual(expected)
})
