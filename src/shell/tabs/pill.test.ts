/*
 * Checks the choice of layout, the mapping of routes to columns and the pill's geometry, using
 * plain numbers without rendering.
 */
import {BAR_LAYOUTS, getBarLayout} from './barLayout'
import {getPillGeometry} from './pill'
import {getTabColumn} from './tabItems'

const {phone, tablet, wide} = BAR_LAYOUTS

// Covers both sides of each limit, and a wide window on a tab that keeps the phone layout.
test.each([
  ['ai', 699, phone],
  ['ai', 700, tablet],
  ['ai', 859, tablet],
  ['ai', 860, wide],
  ['tasks', 1000, phone],
])('the bar on %s at %i points', (route, width, layout) => {
  // `toBe` works because these widths return the shared objects; below 360 a copy is returned.
  expect(getBarLayout(route, width)).toBe(layout)
})

test('the agents route uses the column of the tasks tab', () => {
  expect([getTabColumn('agents'), getTabColumn('workspaces'), getTabColumn(undefined)]).toEqual([
    2, 6, 0,
  ])
})

/**
 * 350 / 7 gives columns of 50, so the pill's left edge is 2.5 * 50 - 22 = 103.
 */
const resting = {
  gridWidth: 350,
  restWidth: 44,
  activeColumn: 2,
  progress: 2,
  direction: 0,
  impulse: 0,
}

test('at rest the pill is centred on its column', () => {
  expect(getPillGeometry(resting)).toEqual({width: 44, left: 103, scaleX: 1, scaleY: 1})
})

test.each([
  ['to the right', 1, 0, 2],
  // The right edge moves by 2 only, so the added width is on the left.
  ['to the left', -1, -3.96, -2],
])('a move %s stretches the pill in that direction', (_way, direction, stretchLeft, drift) => {
  // Full impulse adds 44 * 0.09 = 3.96 to the width.
  const pushed = getPillGeometry({...resting, direction, impulse: 1})
  expect(pushed.width).toBeCloseTo(47.96)
  expect(pushed.left).toBeCloseTo(103 + stretchLeft + drift)
  expect(pushed.scaleY).toBeCloseTo(0.986)
})

test('the pill is enlarged while moving, most of all shortly before the new column', () => {
  const scaleAt = (progress: number) => getPillGeometry({...resting, progress}).scaleX
  expect(scaleAt(2.7)).toBeCloseTo(1.018)
  // The distance of 3 columns is capped at 1.
  expect(scaleAt(5)).toBeCloseTo(1.006)
})
