import {getInitialState, selectDate, turnDay} from './screenState'

const evening = new Date(2026, 11, 23, 23, 59)
const tomorrow = new Date(2026, 11, 24)

test.each([
  ['who looked at today sees the new day', new Date(2026, 11, 23), 24],
  ['who looked at another day stays there', new Date(2026, 11, 30), 30],
])('at midnight %s', (_situation, lookedAt, seen) => {
  const before = selectDate(lookedAt)(getInitialState(evening))
  expect(turnDay(evening, tomorrow)(before).selectedDate.getDate()).toBe(seen)
})
