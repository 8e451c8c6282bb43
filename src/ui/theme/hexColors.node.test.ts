import {hexToRgb, mixHex, normalizeHexColor} from './hexColors'

test.each([
  [' #abc ', [170, 187, 204]],
  ['ab#cdef', [171, 205, 239]],
  ['bad', [187, 170, 221]],
  ['red', null],
  ['#abcd', null],
  ['##aabbcc', null],
])('a colour typed as "%s"', (typed, expected) => {
  expect(hexToRgb(typed)).toEqual(expected)
})

test('half black and half white is the lighter grey, and what is no colour stays as it is', () => {
  expect(mixHex('#000000', '#fff', 0.5)).toBe('#808080')
  expect(mixHex('red', '#fff', 0.5)).toBe('red')
})

test('a colour is painted as a style takes it, however it was typed', () => {
  expect([' AbC', '3565D8', 'red', ''].map(normalizeHexColor)).toEqual([
    '#aabbcc',
    '#3565d8',
    undefined,
    undefined,
  ])
})
