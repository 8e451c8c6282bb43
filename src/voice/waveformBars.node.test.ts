import {resampleLevels} from './waveformBars'

const rising = [0, 0.5, 1]

test.each<[string, readonly number[], number | undefined, readonly number[]]>([
  ['no levels yet', [], 3, [0.08, 0.08, 0.08]],
  ['as many levels as bars', rising, 3, rising],
  ['more levels than bars', rising, 2, [0.5, 1]],
  ['fewer levels than bars', rising, 5, [0, 0.25, 0.5, 0.75, 1]],
  ['one level', [0.4], 3, [0.4, 0.4, 0.4]],
  ['a fractional bar count', rising, 2.4, [0.5, 1]],
  ['a negative bar count', rising, -5, [1]],
])('%s', (_levels, levels, count, bars) => expect(resampleLevels(levels, count)).toEqual(bars))

test.each([undefined, 0, Number.NaN, Infinity])(
  'with bar count %s there are thirty bars',
  count => {
    expect(resampleLevels(rising, count)).toHaveLength(30)
  },
)
