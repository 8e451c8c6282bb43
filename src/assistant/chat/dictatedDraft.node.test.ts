import {
  beginDictation,
  type DictatedDraft,
  textOfDraft,
  withSpeech,
  withTyping,
} from './dictatedDraft'

const say = (draft: DictatedDraft, ...texts: string[]) =>
  texts.reduce((last, text) => withSpeech(last, text, 'append'), draft)
const polish = (draft: DictatedDraft, text: string) => withSpeech(draft, text, 'replace')

test('what is said follows what was typed, and its better wording takes only its place', () => {
  const said = say(beginDictation('About work: '), 'call the bank', ' and Anna ')
  expect(textOfDraft(said)).toBe('About work:\ncall the bank\nand Anna')
  expect(textOfDraft(polish(said, 'Call the bank and Anna.'))).toBe(
    'About work:\nCall the bank and Anna.',
  )
  expect(polish(said, ' ')).toBe(said)
})

test.each([
  ['before it', 'Soon: call the bank', 'Soon:\nCall the bank.'],
  ['after it', 'call the bank today', 'Call the bank. today'],
  ['in it', 'call a bank', 'call a bank'],
  ['in its place', '', ''],
])('what is typed %s while somebody speaks stays', (_place, typed, expected) => {
  const said = say(beginDictation(''), 'call the bank')
  expect(textOfDraft(polish(withTyping(said, typed), 'Call the bank.'))).toBe(expected)
})
