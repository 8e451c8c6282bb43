/*
 * Renders the provider under a mocked device language and checks which language wins: the device's
 * or a chosen one. A change of the mocked language rerenders the provider, whose effect passes it
 * on to `i18n`. `Title` reads its text through the hook and `Compiled` through a cached element,
 * so both ways of showing a text are covered.
 */
import {act, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {View} from 'react-native'
import {useDeviceLocales} from '@/platform/locales'
import {c} from './compilerRuntime'
import {i18n, useTranslation} from './i18n'
import {I18nProvider} from './I18nProvider'
import {localizedCopy} from './localizedCopy'

let setDeviceLanguage: (tag: string) => void

jest.mock('@/platform/locales', () => ({
  deviceLocales: {getLocales: () => [], getCalendarTimeZone: () => null},
  useDeviceLocales: jest.fn(),
}))
// The state lives in the component that calls the hook, here the provider, so the captured setter
// rerenders it as a real change would.
jest.mocked(useDeviceLocales).mockImplementation(() => {
  const [languageTag, set] = useState('ru-RU')
  setDeviceLanguage = set
  return [{languageCode: languageTag.slice(0, 2), languageTag}]
})

const Title = () => <View aria-label={useTranslation().t('navigation.tasks')} />

const copy = localizedCopy({ru: {none: 'Пусто'}, en: {none: 'Nothing'}, es: {none: 'Nada'}})

/** The output of the React Compiler for `<View aria-label={copy.none} />`: created once, then cached. */
function Compiled() {
  const $ = c(1)
  // Without a cleared slot, this element would keep its first text, 'Пусто', in the other
  // languages.
  if ($[0] === Symbol.for('react.memo_cache_sentinel')) $[0] = <View aria-label={copy.none} />
  return $[0] as React.ReactNode
}

test('a new device language replaces the chosen one, a new region alone does not', async () => {
  await render(
    <I18nProvider>
      <Title />
      <Compiled />
    </I18nProvider>,
  )
  const shows = (title: string, none: string) => {
    screen.getByLabelText(title)
    screen.getByLabelText(none)
  }
  shows('Задачи', 'Пусто')

  await act(async () => setDeviceLanguage('en-US'))
  shows('Tasks', 'Nothing')

  await act(async () => i18n.setLanguage('es'))
  // 'en-US' and 'en-GB' both give the code 'en', so the provider's effect doesn't run again and
  // Spanish stays.
  await act(async () => setDeviceLanguage('en-GB'))
  shows('Tareas', 'Nada')

  await act(async () => setDeviceLanguage('ru-RU'))
  shows('Задачи', 'Пусто')
})

test('a chosen language applies to its account until the device’s language changes', async () => {
  await render(
    <I18nProvider>
      <Title />
    </I18nProvider>,
  )
  const signIn = (userId: string | null) => act(async () => i18n.setUser(userId))
  await signIn('anna')
  await act(async () => i18n.chooseLanguage('es'))
  screen.getByLabelText('Tareas')

  await signIn(null)
  screen.getByLabelText('Задачи')
  await signIn('boris')
  screen.getByLabelText('Задачи')
  await signIn('anna')
  screen.getByLabelText('Tareas')

  await act(async () => setDeviceLanguage('en-US'))
  screen.getByLabelText('Tasks')
  // Russian is the language over which Anna chose Spanish, so 'Tareas' would return here if her
  // choice had only been skipped under English, not dropped.
  await act(async () => setDeviceLanguage('ru-RU'))
  screen.getByLabelText('Задачи')
})
