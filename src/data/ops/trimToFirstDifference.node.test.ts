/*
 * Checks that a preview starts near the first difference: at the line holding it or, deep in a
 * long line, at a word about 40 characters earlier. Texts that differ early, or are compared with
 * nothing, stay whole.
 */
import {trimToFirstDifference} from './trimToFirstDifference'

const long = 'The boat goes out on Friday at six, with everybody who wants to come along'

test.each([
  ['identical texts', long, long, long],
  ['at once', 'Canoe', 'Ship', 'Canoe'],
  ['compared with an empty text', long, '', long],
  [
    'late in a line',
    `${long}, Ann too`,
    `${long}, Tom too`,
    '…with everybody who wants to come along, Ann too',
  ],
  ['in a later line', 'Milk\nBread\nEggs', 'Milk\nBread\nOil', '…Eggs'],
  ['something was added below', 'Milk\nBread\nEggs', 'Milk\nBread', '…Bread\nEggs'],
  ['the end is missing', 'Milk\nBread', 'Milk\nBread\nEggs', '…Bread'],
])('%s', (_situation, text, other, expected) => {
  expect(trimToFirstDifference(text, other)).toBe(expected)
})
