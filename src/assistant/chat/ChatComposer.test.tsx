import {fireEvent, render, screen} from '@testing-library/react-native'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {ChatComposer} from './ChatComposer'

beforeAll(() => i18n.setLanguage('en'))

async function show(value: string, loading = false) {
  const calls: string[] = []
  await render(
    <ScreenFrame>
      <ChatComposer
        value={value}
        loading={loading}
        placeholder="Ask"
        voiceBars={[]}
        voiceDisabled={false}
        voiceStatus="idle"
        onChangeText={text => calls.push(text)}
        onFocus={() => calls.push('focus')}
        onSend={() => calls.push('send')}
        onVoicePress={() => calls.push('voice')}
      />
    </ScreenFrame>,
  )
  return calls
}

test.each([
  ['a question', 'What now?', false, ['send']],
  ['blanks', ' \n ', false, []],
  ['a question while an answer is being generated', 'What now?', true, []],
])('pressing send with %s', async (_situation, value, loading, expected) => {
  const calls = await show(value, loading)
  await fireEvent.press(screen.getByRole('button', {name: 'Send'}))
  expect(calls).toEqual(expected)
})

test('dictation can start without text and while an answer is being generated', async () => {
  const calls = await show('', true)
  await fireEvent.press(screen.getByRole('button', {name: 'Voice input'}))
  expect(calls).toEqual(['voice'])
})
