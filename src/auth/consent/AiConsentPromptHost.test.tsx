import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {type ReactNode, useState} from 'react'
import {i18n} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {AuthContext} from '../AuthProvider'
import type {AuthContextValue} from '../types'
import {AiConsentProvider} from './AiConsentProvider'
import {AiConsentPromptHost} from './AiConsentPromptHost'
import {type AiConsentRequest, useAiConsent} from './context'

const apiFetch = jest.fn(async () => ({}))
const mergeUser = jest.fn()
let userId = ''

function Feature({
  name,
  request,
  isVoice,
}: {
  name: string
  request?: AiConsentRequest
  isVoice?: boolean
}) {
  const {requestAiConsent, requestVoiceConsent} = useAiConsent()
  const [answer, setAnswer] = useState('idle')
  async function start() {
    setAnswer('pending')
    setAnswer(String(await (isVoice ? requestVoiceConsent : requestAiConsent)(request)))
  }
  return <Text onPress={() => void start()}>{`${name} ${answer}`}</Text>
}

const app = (aiProcessingEnabled: boolean | null, settings?: ReactNode) => {
  const user = {id: userId, email: '', name: '', aiProcessingEnabled}
  const auth = {apiFetch, isAuthenticated: true, mergeUser, user} as unknown as AuthContextValue
  return (
    <ScreenFrame>
      <AuthContext value={auth}>
        <AiConsentProvider>
          <Feature name="plan" />
          <Feature name="voice" isVoice />
          <Feature name="switch" request={{promptTarget: 'settings'}} />
          {settings}
        </AiConsentProvider>
      </AuthContext>
    </ScreenFrame>
  )
}

const press = (target: Parameters<typeof fireEvent.press>[0]) =>
  act(async () => {
    await fireEvent.press(target)
  })
const pass = (ms: number) => act(async () => jest.advanceTimersByTime(ms))
async function start(feature: string) {
  await press(screen.getByText(feature))
  await pass(500)
}

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
  i18n.setLanguage('en')
  // Consent is stored on the device, so each test uses another user.
  userId += '1'
})
afterEach(() => jest.useRealTimers())

test('two features share one sheet and continue only after it has closed', async () => {
  await render(app(null))
  await start('plan idle')
  await start('voice idle')
  expect(screen.getAllByText('Enable AI for this feature?')).toHaveLength(1)

  await press(screen.getByTestId('ai-consent-context-enable'))
  expect(apiFetch).toHaveBeenCalledTimes(1)
  expect(screen.getByText('plan pending')).toBeTruthy()
  expect(screen.getByText('Enable AI for this feature?')).toBeTruthy()
  await pass(1000)
  expect(screen.queryByText('Enable AI for this feature?')).toBeNull()
  expect(screen.getByText('plan true')).toBeTruthy()
  expect(screen.getByText('voice true')).toBeTruthy()
})

test('the voice prompt says that it also enables AI, until its sheet has closed', async () => {
  await render(app(false))
  await start('voice idle')
  expect(screen.getByTestId('ai-voice-consent-enables-ai')).toBeTruthy()
  await press(screen.getByTestId('ai-voice-consent-allow'))
  expect(screen.getByTestId('ai-voice-consent-enables-ai')).toBeTruthy()
  await pass(1000)
  expect(screen.getByText('voice true')).toBeTruthy()
})

test('declining the voice prompt shows a toast for five seconds', async () => {
  await render(app(true))
  await start('voice idle')
  expect(screen.queryByTestId('ai-voice-consent-enables-ai')).toBeNull()
  await press(screen.getByTestId('ai-voice-consent-cancel'))
  await pass(1000)
  expect(screen.getByText('voice false')).toBeTruthy()
  expect(screen.getByTestId('ai-voice-consent-declined-toast')).toBeTruthy()
  await pass(5000)
  expect(screen.queryByTestId('ai-voice-consent-declined-toast')).toBeNull()
})

test('a prompt for the settings opens with their host and is declined when it unmounts', async () => {
  const {rerender} = await render(app(null))
  await start('switch idle')
  expect(screen.queryByTestId('ai-consent-context-sheet')).toBeNull()
  await rerender(app(null, <AiConsentPromptHost target="settings" />))
  expect(screen.getByTestId('ai-consent-context-sheet')).toBeTruthy()
  await rerender(app(null))
  expect(screen.getByText('switch false')).toBeTruthy()
})
