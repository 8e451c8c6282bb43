import {getTestEnvironment} from './device'
import {journey, signIn} from './phone'

journey('the app and the account follow a new language of the phone', async phone => {
  await signIn(phone)
  await phone.findButton('Open task: Buy paint')
  await phone.changeLanguage('es-ES')
  await phone.press('Abrir los ajustes')
  await phone.findButton(/^Idioma de la app Español/)
  await phone.back()
  await phone.findButton('Abrir los ajustes')
  const {request} = getTestEnvironment().service
  expect(request('GET', '/user-settings')).toMatchObject({lang: 'es'})
})
