import {createDictation} from './dictation'

function dictate() {
  const texts: string[][] = []
  const dictation = createDictation('setText')
  const {onTranscript, onToolCall} = dictation.deliverTo((text, mode) => texts.push([mode, text]))
  return {dictation, texts, onTranscript, onToolCall}
}

test('the wording of the whole recording takes the place of its pieces', () => {
  const {texts, onTranscript, onToolCall} = dictate()
  onTranscript('so buy')
  onTranscript('er milk')
  onToolCall('setText', {text: 'Buy milk'})
  expect(texts).toEqual([
    ['append', 'so buy'],
    ['append', 'er milk'],
    ['replace', 'Buy milk'],
  ])
})

test('words written down after they were worked in are not added again', () => {
  const {dictation, texts, onTranscript, onToolCall} = dictate()
  onToolCall('setText', {text: 'Buy milk'})
  onTranscript('buy milk')
  dictation.begin()
  onTranscript('and bread')
  expect(texts).toEqual([
    ['replace', 'Buy milk'],
    ['append', 'and bread'],
  ])
})

test.each([
  ['only noise was heard', 'setText', {text: ''}, [['replace', '']]],
  ['the model gives no text', 'setText', {text: 7}, []],
  ['the model calls something else', 'setTitle', {text: 'Buy milk'}, []],
])('%s', (_situation, name, values, expected) => {
  const {texts, onToolCall} = dictate()
  onToolCall(name, values)
  expect(texts).toEqual(expected)
})
