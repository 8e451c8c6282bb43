import {testOnPhone} from './phone'

testOnPhone(
  'a new user signs in with Google, and no sign-in screen remains below Today',
  async phone => {
    await phone.turnOn('Accept the terms of service and privacy policy')
    await phone.press('Sign in with Google')
    await phone.press('Without AI')
    for (const question of ['Stay up to date', 'Create a PIN']) {
      await phone.findText(question)
      await phone.press('Not now')
    }
    await phone.press("I'll explore on my own")
    await phone.findText('Nothing planned for today')
    await phone.waitUntilGone('Sign in with Google')
  },
)
