import {withTimeZone} from '../../testing/timeZone'
import {getInitialState, selectDate, rollOverSelectedDate} from './screenState'

const evening = new Date(2026, 11, 23, 23, 59)
const tomorrow = new Date(2026, 11, 24)

test.each([
  ['the selection moves from today to the new day', new Date(2026, 11, 23), 24],
  ['another selected day stays selected', new Date(2026, 11, 30), 30],
])('at midnight, %s', (_situation, selectedBefore, expectedDay) => {
  const before = selectDate(selectedBefore)(getInitialState(evening))
  expect(rollOverSelectedDate(evening, tomorrow)(before).selectedDate.getDate()).toBe(expectedDay)
})

test.each([
  ['today', 19, 18],
  ['another day', 30, 30],
])(
  '%s stays selected after a change to a time zone further west',
  (_situation, day, expectedDay) => {
    const [today, before] = withTimeZone('Europe/Berlin', () => {
      const morning = new Date(2027, 2, 19)
      return [morning, selectDate(new Date(2027, 2, day))(getInitialState(morning))]
    })
    withTimeZone('America/Los_Angeles', () => {
      const {selectedDate} = rollOverSelectedDate(
        today,
        new Date(2027, 2, 18),
        'Europe/Berlin',
      )(before)
      expect(selectedDate).toEqual(new Date(2027, 2, expectedDay))
    })
  },
)
