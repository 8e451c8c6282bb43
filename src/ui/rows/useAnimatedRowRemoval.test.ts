import {isRowRemoval} from './useAnimatedRowRemoval'

const rows = (keys: string) => keys.split('').map(key => ({key}))

test.each([
  ['a row has gone', 'Habcd', 'Hacd', true],
  ['the last of its group has gone with the heading', 'HaGbc', 'Gbc', true],
  ['a row has moved below others', 'HabcD', 'HbcDa', true],
  ['the lowest row has gone', 'Hab', 'Ha', false],
  ['a row has come', 'Hab', 'Hxab', false],
  ['another search', 'HabcdefG', 'HeG', false],
  ['nothing has moved', 'Hab', 'Hab', false],
])('%s', (_situation, before, after, closes) => {
  expect(isRowRemoval(rows(before), rows(after))).toBe(closes)
})
