/*
 * Checks that a repeated measurement keeps the same layouts object, which lets React skip the
 * update. The limit is exclusive: a shift of 0.4 is ignored, 0.5 is stored.
 */
import {withSegmentLayout} from './segmentedSelectionLens'

const layout = {x: 10, y: 0, width: 80, height: 36}

test.each([
  ['the same frame again', {}, true],
  ['rounding noise', {x: 10.4}, true],
  ['half a point', {width: 80.5}, false],
])('measured again with %s', (_situation, change, unchanged) => {
  const layouts = {week: layout}
  const next = withSegmentLayout(layouts, 'week', {...layout, ...change})
  expect(next === layouts).toBe(unchanged)
  expect(next.week).toEqual(unchanged ? layout : {...layout, ...change})
})
