import {buildCalendarItems, type CalendarEventItem} from '@/data/calendar/items'
import type {CalendarEvent} from '@/data/types'
import {palettes} from '@/ui/theme/palettes'
import {getCardActions, getCardDensity, getCardSurface, mixColor} from './eventCardAppearance'

test.each([
  [31.9, 'chip'],
  [32, 'compact'],
  [39.9, 'compact'],
  [40, 'balanced'],
  [null, 'balanced'],
  [56, 'expanded'],
])('a card %s high is %s', (height, density) => expect(getCardDensity(height)).toBe(density))

test.each([
  ['#000000', '#ffffff', 0.1, 'rgb(26, 26, 26)'],
  [' #FFF ', '#000', 0.34, 'rgb(168, 168, 168)'],
  ['#fff', 'red', 0.1, null],
  ['#fff', '#11223344', 0.1, null],
])('mixing %s with %s by %s gives %s', (background, color, share, mixed) =>
  expect(mixColor(background, color, share)).toBe(mixed),
)

test('a common project colour gets a theme colour, unless the event is over', () => {
  const {light} = palettes
  expect(getCardSurface(' #3b82f6', false, light).backgroundColor).toBe(light.blueSoft)
  expect(getCardSurface('#3565d8', false, light).backgroundColor).toMatch(/^rgb/)
  expect(getCardSurface('#3b82f6', true, light)).toMatchObject({
    backgroundColor: mixColor(light.background, '#3b82f6', 0.06),
    borderColor: light.border,
  })
  expect(getCardSurface('teal', false, light)).toEqual({
    backgroundColor: light.surface,
    borderColor: light.border,
  })
})

const now = new Date(2026, 4, 3, 12).getTime()
const call = {type: 'call', date: '2026-05-03'} as const
test.each<[string, Partial<CalendarEvent> & {isPlaceholder?: boolean}, string]>([
  ['an event', {date: '2026-05-04', start: '12:00'}, 'onNote onDelete'],
  ['a future call', {...call, start: '12:05'}, 'onPrepare onNote onDelete'],
  ['a call that has started', {...call, start: '11:55'}, 'onNote onDelete'],
  ['an all-day call today', {...call, allDay: true}, 'onNote onDelete'],
  [
    'an all-day call tomorrow',
    {...call, date: '2026-05-04', allDay: true},
    'onPrepare onNote onDelete',
  ],
  ['a call imported from Google', {...call, start: '13:00', source: 'GOOGLE'}, 'onPrepare onNote'],
  ['a placeholder', {...call, start: '13:00', isPlaceholder: true}, 'onDelete'],
])('%s offers %s', (_what, fields, offered) => {
  const event = {id: 'e', title: '', ...fields}
  const [item] = buildCalendarItems({events: [event], tasks: [], workspaces: []})
  const act = () => {}
  const handlers = {onPrepareEvent: act, onOpenEventNote: act, onDeleteEvent: act}
  const actions = Object.entries(getCardActions(item as CalendarEventItem, handlers, now))
  expect(actions.flatMap(([name, run]) => (run ? name : [])).join(' ')).toBe(offered)
})
