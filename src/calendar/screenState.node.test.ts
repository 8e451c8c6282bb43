import {withTimeZone} from '../../testing/timeZone'
import {getInitialState, selectDate, rollOverSelectedDate} from './screenState'

const evening = new Date(2026, 11, 23, 23, 59)
const tomorrow = new Date(2026, 11, 24)

test.each([
  ['who looked at today sees the new day', new Date(2026, 11, 23), 24],
  ['who looked at another day stays there', new Date(2026, 11, 30), 30],
])('at midnight %s', (_situation, lookedAt, seen) => {
  const before = selectDate(lookedAt)(getInitialState(evening))
  expect(rollOverSelectedDate(evening, tomorrow)(before).selectedDate.getDate()).toBe(seen)
})

test.each([
  ['today', 19, 18],
  ['another day', 30, 30],
])('who looked at %s before a flight to the west sees it there, too', (_situation, day, seen) => {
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
    expect(selectedDate).toEqual(new Date(2027, 2, seen))
  })
})
