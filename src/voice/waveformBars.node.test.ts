import {resampleLevels} from './waveformBars'

const rising = [0, 0.5, 1]

test.each<[string, readonly number[], number | undefined, readonly number[]]>([
  ['nothing heard yet', [], 3, [0.08, 0.08, 0.08]],
  ['as many as there are bars', rising, 3, rising],
  ['more than there are bars', rising, 2, [0.5, 1]],
  ['fewer than there are bars', rising, 5, [0, 0.25, 0.5, 0.75, 1]],
  ['a single one', [0.4], 3, [0.4, 0.4, 0.4]],
  ['a broken count', rising, 2.4, [0.5, 1]],
  ['a negative count', rising, -5, [1]],
])('%s', (_levels, levels, count, bars) => expect(resampleLevels(levels, count)).toEqual(bars))

test.each([undefined, 0, Number.NaN, Infinity])('%s bars are thirty', count => {
  expect(resampleLevels(rising, count)).toHaveLength(30)
})
