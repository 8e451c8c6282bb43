import {i18n} from '@/i18n/i18n'
import {formatTime} from '@/i18n/dates'
import {sessionDateMeta} from './sessionDateMeta'

beforeAll(() => i18n.setLanguage('en'))

const now = new Date(2026, 2, 30, 9)
const at = (day: number, hour: number) => new Date(2026, 2, day, hour, 50)

test.each([
  ['just after midnight', at(30, 0), 'today', formatTime(at(30, 0))],
  // Daylight saving time started in between.
  ['late yesterday', at(29, 23), 'yesterday', `Yesterday, ${formatTime(at(29, 23))}`],
  ['before yesterday', at(28, 12), 'earlier', expect.stringContaining('28')],
  ['tomorrow', at(31, 12), 'earlier', expect.stringContaining('31')],
  ['no date', 'soon', 'earlier', ''],
])('%s', (_situation, updatedAt, group, label) => {
  expect(sessionDateMeta(updatedAt, now)).toEqual({group, label})
})
