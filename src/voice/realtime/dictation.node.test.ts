import {createDictationHandlers} from './dictation'

test.each([
  ['the whole recording was worded', 'setText', {text: 'Buy milk'}, [['replace', 'Buy milk']]],
  ['only noise was heard', 'setText', {text: ''}, [['replace', '']]],
  ['the model gives no text', 'setText', {text: 7}, []],
  ['the model calls something else', 'setTitle', {text: 'Buy milk'}, []],
])('%s', (_situation, name, values, expected) => {
  const texts: string[][] = []
  createDictationHandlers('setText', (text, mode) => texts.push([mode, text])).onToolCall(
    name,
    values,
  )
  expect(texts).toEqual(expected)
})
