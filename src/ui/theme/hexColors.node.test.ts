/*
 * Pins down which spellings count as colors: three or six hex digits, after trimming and removing
 * one '#' wherever it stands. So 'bad' is a color, read as bbaadd, while 'red' fails on its r.
 */
import {hexToRgb, mixHex, normalizeHexColor} from './hexColors'

test.each([
  [' #abc ', [170, 187, 204]],
  ['ab#cdef', [171, 205, 239]],
  ['bad', [187, 170, 221]],
  ['red', null],
  ['#abcd', null],
  ['##aabbcc', null],
])('parsing the color "%s"', (typed, expected) => {
  expect(hexToRgb(typed)).toEqual(expected)
})

test('mixing rounds up, and an invalid color is returned unchanged', () => {
  // Each channel is 0 * 0.5 + 255 * 0.5 = 127.5, which rounds to 128, or 80 in hex.
  expect(mixHex('#000000', '#fff', 0.5)).toBe('#808080')
  expect(mixHex('red', '#fff', 0.5)).toBe('red')
})

test('colors are normalized to "#rrggbb"', () => {
  expect([' AbC', '3565D8', 'red', ''].map(normalizeHexColor)).toEqual([
    '#aabbcc',
    '#3565d8',
    undefined,
    undefined,
  ])
})
