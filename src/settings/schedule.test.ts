import {i18n} from '@/i18n/i18n'
import {getTimezoneOffsetLabel} from './options'
import {describeSchedule} from './scheduleSummary'
import {normalizeSettings} from './userSettings'

const WINTER = new Date('2026-01-15T00:10:42.500Z')
const SUMMER = new Date('2026-07-15T00:10:00.000Z')

test.each([
  ['Europe/London', WINTER, 'GMT+0'],
  ['Europe/London', SUMMER, 'GMT+1'],
  ['Europe/Moscow', WINTER, 'GMT+3'],
  ['America/New_York', WINTER, 'GMT-5'],
  ['America/St_Johns', WINTER, 'GMT-3:30'],
  ['Asia/Kolkata', WINTER, 'GMT+5:30'],
  ['Mars/Olympus', WINTER, ''],
])('%s at %s is %s', (timezone, now, label) => {
  expect(getTimezoneOffsetLabel(timezone, now)).toBe(label)
})

test.each([
  [['fri', 'mon', 'tue', 'wed', 'thu'], 'Europe/Moscow', 'Moscow · Mon-Fri · 09:00-18:00'],
  [['sun', 'mon'], 'Europe/Paris', 'Europe/Paris · Sun, Mon · 09:00-18:00'],
])('working days %j in %s are summarized as %s', (workingDays, timezone, text) => {
  i18n.setLanguage('en')
  expect(describeSchedule(normalizeSettings({workingDays, timezone}))).toBe(text)
})
