/*
 * Checks that secrets typed into the app stay hidden. Password fields are found by their label and
 * compared with the input settings they must have. PIN forms have no text field, so their rendered
 * trees are compared instead, before and after digits are pressed.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import type {ComponentProps, ReactElement} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import {PinLockScreen} from '@/auth/pin/PinLockScreen'
import {PinSetupForm} from '@/auth/pin/PinSetupForm'
import {AuthScreen} from '@/auth/screens/AuthScreen'
import type {AuthContextValue} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {EmailLinkDialog} from '@/settings/panels/EmailLinkDialog'
import {ScreenFrame} from '../../testing/ScreenFrame'

beforeEach(() => i18n.setLanguage('en'))

const renderContent = (content: ReactElement) => render(<ScreenFrame>{content}</ScreenFrame>)
/**
 * The async `act` lets state updates that follow the press finish before the next step looks at
 * the screen.
 */
const press = (name: string) =>
  act(async () => {
    await fireEvent.press(screen.getByRole('button', {name}))
  })

describe('a password', () => {
  /** Keyboards learn words from fields with autocorrection and suggest them in other apps. */
  function expectSecret(count: number, isHidden = true) {
    // Other elements, such as the button 'Show password', can match the label too, so only real
    // text inputs are kept.
    const fields = screen.getAllByLabelText(/password/i).filter(({type}) => type === 'TextInput')
    expect(fields).toHaveLength(count)
    for (const {props} of fields)
      expect(props).toMatchObject({
        secureTextEntry: isHidden,
        autoCorrect: false,
        autoCapitalize: 'none',
        autoComplete: expect.stringMatching(/^(new|current)-password$/),
      })
  }

  test('is hidden and not learned by keyboards when signing in and registering', async () => {
    await renderContent(
      <AuthContext value={{lastAuthError: null} as AuthContextValue}>
        <AuthScreen />
      </AuthContext>,
    )
    await act(async () => {
      await fireEvent(screen.getByTestId('auth-legal-consent-switch'), 'valueChange', true)
    })
    await press('Sign in with email')
    expectSecret(1)
    await press('Register')
    expectSecret(1)
    await press('Show password')
    // Revealing the password may change only `secureTextEntry`. Autocorrection must stay off while
    // the text is readable.
    expectSecret(1, false)
  })

  test('is hidden when the settings ask for a new one', async () => {
    // Holds just what the dialog needs to render here, hence the cast.
    const props = {visible: true, method: {}, knownEmail: '', links: {}, onClose() {}}
    await renderContent(
      <EmailLinkDialog {...(props as unknown as ComponentProps<typeof EmailLinkDialog>)} />,
    )
    expectSecret(2)
  })
})

test.each([
  {
    situation: 'opens the app',
    form: (
      <PinLockScreen
        visible
        loading={false}
        unlockError="none"
        biometricEnabled={false}
        biometricLabel=""
        onUnlock={async () => false}
        onUnlockWithBiometrics={() => {}}
        onReauthenticate={() => {}}
        onLogout={async () => {}}
      />
    ),
  },
  {
    situation: 'is set',
    form: <PinSetupForm onSetPin={async () => {}} onDismiss={async () => {}} />,
  },
])('a PIN that $situation shows only its length', async ({form}) => {
  await renderContent(form)
  // The round trip through JSON leaves plain data without functions, so handlers created anew at
  // each render can't make two equal screens differ.
  const shown = () => JSON.parse(JSON.stringify(screen.toJSON())) as unknown
  const empty = shown()
  for (const digit of '258') await press(digit)
  const first = shown()
  // Guards the comparison below: if presses had no visible effect, that one would pass without
  // proving anything.
  expect(first).not.toEqual(empty)
  // Three deletions remove 2, 5 and 8, and then 1, 4 and 7 are entered. Two different PINs of
  // length 3 must give the same tree, so no digit can be visible in it.
  for (const key of ['Delete', 'Delete', 'Delete', '1', '4', '7']) await press(key)
  expect(shown()).toEqual(first)
  // There is no text field, so the system's keyboard isn't used.
  expect(screen.container.queryAll(({type}) => type === 'TextInput')).toEqual([])
})
