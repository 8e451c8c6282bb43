import type {ApiFetch, UserProfile} from '@/auth/types'
import {getCachedSettingsData, preloadSettingsData} from './settingsCache'
import {normalizeSettings} from './userSettings'

const anna: UserProfile = {id: 'anna', email: 'anna@tandeo.example', name: 'Anna'}
const boris: UserProfile = {id: 'boris', email: 'boris@tandeo.example', name: 'Boris'}

const serviceOf = (user: UserProfile) =>
  jest.fn<ReturnType<ApiFetch>, Parameters<ApiFetch>>(async path =>
    path === '/users/me' ? user : {lang: 'es', breakTimeStart: null},
  )

test('one load serves everybody who asks meanwhile', async () => {
  const apiFetch = serviceOf(anna)
  const loads = [preloadSettingsData(apiFetch, anna), preloadSettingsData(apiFetch, anna)]
  const [data] = await Promise.all(loads)
  expect(apiFetch).toHaveBeenCalledTimes(2)
  expect(data).toMatchObject({user: anna, settings: {lang: 'es', breakTimeStart: null}})
  expect(data?.baseLoadedAt).not.toBeNull()
})

test('a failed load leaves what was there', async () => {
  const before = getCachedSettingsData()
  expect(await preloadSettingsData(() => Promise.reject(new Error('offline')), anna)).toBe(before)
})

test('what was loaded for one user never shows for the next', async () => {
  const forAnna = preloadSettingsData(serviceOf(anna), anna)
  const forBoris = preloadSettingsData(serviceOf(boris), boris)
  expect(getCachedSettingsData()).toMatchObject({user: boris, settings: {lang: 'ru'}})
  await Promise.all([forAnna, forBoris])
  expect(getCachedSettingsData()).toMatchObject({user: boris, baseLoadedAt: null})
})

test('an empty working week reads as Monday to Friday', () => {
  expect(normalizeSettings({workingDays: []}).workingDays).toHaveLength(5)
  expect(normalizeSettings({workingDays: ['sun']}).workingDays).toEqual(['sun'])
})
