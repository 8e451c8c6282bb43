import {enforceTimeout} from '@/auth/api/timeout'
import type {ApiFetch, UserProfile} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {listSignInMethods} from './panels/signInMethods'
import {describeSchedule} from './scheduleSummary'
import {
  getCachedSettingsData,
  loadBaseSettingsData,
  preloadSettingsData,
  saveSettings,
} from './settingsCache'
import {DEFAULT_SETTINGS, normalizeSettings} from './userSettings'

const anna: UserProfile = {id: 'anna', email: 'anna@tandeo.example', name: 'Anna'}
const boris: UserProfile = {id: 'boris', email: 'boris@tandeo.example', name: 'Boris'}

const serviceOf = (user: UserProfile) =>
  jest.fn<ReturnType<ApiFetch>, Parameters<ApiFetch>>(async path =>
    path === '/users/me' ? user : {lang: 'es', breakTimeStart: null},
  )

test('concurrent preloads share one request', async () => {
  const apiFetch = serviceOf(anna)
  const loads = [preloadSettingsData(apiFetch, anna), preloadSettingsData(apiFetch, anna)]
  const [data] = await Promise.all(loads)
  expect(apiFetch).toHaveBeenCalledTimes(2)
  expect(data).toMatchObject({user: anna, settings: {lang: 'es', breakTimeStart: null}})
  expect(data?.baseLoadedAt).not.toBeNull()
})

test('profile and settings can be rendered whatever values their fields contain', async () => {
  const links = [{provider: 'email', providerUserId: 'anna@tandeo.example'}]
  const profile = {...anna, firstName: 'Anna', avatarUrl: null, authProviders: links}
  for (const odd of [null, 7, true, 'x', {}, {length: 3}, [], [null, 7, {}]]) {
    for (const field of Object.keys({...profile, ...DEFAULT_SETTINGS})) {
      if (field === 'id') continue
      const replies = [{[field]: odd}, {...profile, [field]: odd}]
      const {settings, user} = await loadBaseSettingsData(
        async path => replies[Number(path === '/users/me')],
        anna,
      )
      expect(describeSchedule(settings)).not.toContain('object')
      expect(listSignInMethods(user).every(({account}) => typeof account === 'string')).toBe(true)
      for (const text of [user?.name, user?.avatarUrl, settings.timezone, settings.workTimeStart])
        expect(typeof (text ?? '')).toBe('string')
    }
  }
  expect((await loadBaseSettingsData(async () => profile, anna)).user).toBe(profile)
})

test('a failed load keeps the cached settings', async () => {
  const before = getCachedSettingsData()
  expect(await preloadSettingsData(() => Promise.reject(new Error('offline')), anna)).toBe(before)
})

test('settings loaded for one user are never shown to another', async () => {
  const forAnna = preloadSettingsData(serviceOf(anna), anna)
  const forBoris = preloadSettingsData(serviceOf(boris), boris)
  expect(getCachedSettingsData()).toMatchObject({user: boris, settings: {lang: 'ru'}})
  await Promise.all([forAnna, forBoris])
  expect(getCachedSettingsData()).toMatchObject({user: boris, baseLoadedAt: null})
})

test("quick changes are sent in order, and late responses don't overwrite the latest", async () => {
  const answers: (() => void)[] = []
  const sent: string[] = []
  let stored = 'ru'
  const apiFetch: ApiFetch = async (path, options) => {
    if (path === '/users/me') return anna
    if (options?.method === 'PATCH') {
      const {lang} = JSON.parse(options.body as string) as {lang: string}
      sent.push(lang)
      stored = lang
    }
    const lang = stored
    await new Promise<void>(resolve => void answers.push(resolve))
    return {lang}
  }
  const shown = () => getCachedSettingsData().settings.lang
  const answer = async (place: number) => {
    answers[place]!()
    await new Promise(resolve => setTimeout(resolve))
  }
  const load = loadBaseSettingsData(apiFetch, anna)
  await new Promise(resolve => setTimeout(resolve))
  const saves = [saveSettings(apiFetch, {lang: 'es'}), saveSettings(apiFetch, {lang: 'en'})]
  await new Promise(resolve => setTimeout(resolve))
  expect([shown(), sent]).toEqual(['en', ['es']])
  await answer(1)
  expect([shown(), sent]).toEqual(['en', ['es', 'en']])
  await answer(2)
  await answer(0)
  await Promise.all([load, ...saves])
  expect(shown()).toBe('en')
})

test('changes that could not be saved are rolled back', async () => {
  await loadBaseSettingsData(serviceOf(anna), anna)
  const refuse: ApiFetch = () => Promise.reject(new Error('offline'))
  const saves = [saveSettings(refuse, {lang: 'en'}), saveSettings(refuse, {timeFormat: '12h'})]
  expect(getCachedSettingsData().settings).toMatchObject({lang: 'en', timeFormat: '12h'})
  expect((await Promise.allSettled(saves)).map(({status}) => status)).toEqual([
    'rejected',
    'rejected',
  ])
  expect(getCachedSettingsData().settings).toMatchObject({lang: 'es', timeFormat: '24h'})
})

const record = {lang: 'es', weekStartsOn: 'sunday', workingDays: ['sat'], timeFormat: '24h'}
const saved = {...record, timeFormat: '12h'}

test.each([
  ['an empty response', undefined, saved],
  ['a response without settings', {success: true}, saved],
  ['only the changed field', {timeFormat: '12h'}, saved],
  ['the whole record', {...saved, lang: 'en'}, {...saved, lang: 'en'}],
  [
    'the whole record without working days',
    {lang: 'es', timeFormat: '12h'},
    {...saved, workingDays: DEFAULT_SETTINGS.workingDays},
  ],
])('saving one setting keeps the others: %s', async (_case, reply, shown) => {
  await loadBaseSettingsData(async path => (path === '/users/me' ? anna : record), anna)
  await saveSettings(async () => reply, {timeFormat: '12h'})
  expect(getCachedSettingsData().settings).toMatchObject(shown)
})

test.each([[undefined], [null], [{}], [{lang: null}]])(
  'the app keeps its language if the account has none: %j',
  async reply => {
    i18n.setLanguage('en')
    await loadBaseSettingsData(async path => (path === '/users/me' ? anna : reply), anna)
    expect(getCachedSettingsData()).toMatchObject({
      baseLoadedAt: expect.any(Number),
      settings: {lang: 'en', timeFormat: '24h'},
    })
  },
)

test('a string instead of settings is a failed load', async () => {
  await expect(loadBaseSettingsData(async () => 'OK', anna)).rejects.toThrow(TypeError)
})

test("a change that times out doesn't block the next ones", async () => {
  jest.useFakeTimers()
  const silent: ApiFetch = (_path, options) =>
    new Promise((_resolve, reject) => {
      options!.signal!.addEventListener('abort', () => reject(new Error('aborted')))
    })
  const lost = expect(saveSettings(enforceTimeout(silent), {lang: 'en'})).rejects.toThrow('aborted')
  const saved = saveSettings(serviceOf(anna), {lang: 'es'})
  await jest.advanceTimersByTimeAsync(60_000)
  await Promise.all([lost, saved])
  jest.useRealTimers()
  expect(getCachedSettingsData().settings.lang).toBe('es')
})

test('an empty working week is replaced by Monday to Friday', () => {
  expect(normalizeSettings({workingDays: []}).workingDays).toHaveLength(5)
  expect(normalizeSettings({workingDays: ['sun']}).workingDays).toEqual(['sun'])
})
