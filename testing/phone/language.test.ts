import {getTestEnvironment} from './device'
import {testOnPhone, signIn} from './phone'

testOnPhone('the app follows the system language and the language setting', async phone => {
  await signIn(phone)
  await phone.findButton('Open task: Buy paint')
  await phone.changeLanguage('es-ES')
  await phone.press('Abrir los ajustes')
  await phone.findButton(/^Idioma de la app Español/)
  const {request} = getTestEnvironment().service
  const getAccountLanguage = () => request<{lang: string}>('GET', '/user-settings').lang
  expect(getAccountLanguage()).toBe('es')

  await phone.press(/^Idioma de la app/)
  await phone.press(/^English/)
  await phone.findButton(/^English/)
  await phone.restart()
  await phone.press('Open settings')
  await phone.findButton(/^App language English/)
  expect(getAccountLanguage()).toBe('en')

  await phone.press('Sign out')
  await phone.press('Sign out')
  await phone.findButton(/correo/)
})
