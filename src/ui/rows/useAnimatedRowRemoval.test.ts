/*
 * Checks which list changes count as a removal, with each character as a row's key.
 */
import {isRowRemoval} from './useAnimatedRowRemoval'

const rows = (keys: string) => keys.split('').map(key => ({key}))

// 'Habcd' and 'Hacd' first differ at index 2, and 'c' directly follows there in the old list,
// hence true.
test.each([
  ['a row was removed', 'Habcd', 'Hacd', true],
  ['the last row of a group was removed with its heading', 'HaGbc', 'Gbc', true],
  ['a row has moved down', 'HabcD', 'HbcDa', true],
  ['the last row was removed', 'Hab', 'Ha', false],
  ['a row was added', 'Hab', 'Hxab', false],
  ['another search', 'HabcdefG', 'HeG', false],
  ['nothing has changed', 'Hab', 'Hab', false],
])('%s', (_situation, before, after, closes) => {
  expect(isRowRemoval(rows(before), rows(after))).toBe(closes)
})
