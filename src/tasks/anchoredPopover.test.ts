/*
 * Checks where getAnchoredPopoverStyle places a popover. Each row overrides some fields of a
 * shared base layout and gives the expected corner. The expected numbers include the gap and
 * margin constants, so changing those means recalculating them.
 */
import {getAnchoredPopoverStyle} from './anchoredPopover'

/**
 * Taken from the function's parameter because the interface isn't exported.
 */
type PopoverLayout = Parameters<typeof getAnchoredPopoverStyle>[0]

/**
 * As it stands, the anchor ends at 100 + 20 = 120, and the gap of 8 gives a top of 128. The room
 * below is 640 - 120 - 12 - 16 = 492, enough for the fallback height of 200.
 */
const layout: PopoverLayout = {
  anchor: {x: 40, y: 100, width: 80, height: 20},
  size: null,
  fallbackWidth: 280,
  fallbackHeight: 200,
  windowWidth: 360,
  windowHeight: 640,
  topInset: 24,
  bottomInset: 16,
}

// In the row with equal space, the popover would start at 210 + 20 + 8 = 238, but the lowest
// allowed top is 432 - 200 - 12 - 16 = 204.
test.each<[string, Partial<PopoverLayout>, {left: number; top: number}]>([
  ['opens below its anchor', {}, {left: 40, top: 128}],
  [
    'opens above if there is more space',
    {anchor: {x: 40, y: 500, width: 80, height: 20}},
    {left: 40, top: 292},
  ],
  [
    'opens below if there is as much space',
    // Both sides have 174 points.
    {anchor: {x: 40, y: 210, width: 80, height: 20}, windowHeight: 432},
    {left: 40, top: 204},
  ],
  ['uses its measured size', {size: {width: 340, height: 520}}, {left: 12, top: 92}],
  ['taller than the window starts at the top', {fallbackHeight: 900}, {left: 40, top: 36}],
  [
    'stays inside the right edge',
    {anchor: {x: 300, y: 100, width: 40, height: 20}},
    {left: 68, top: 128},
  ],
  [
    'stays inside the left edge',
    {anchor: {x: -5, y: 100, width: 40, height: 20}},
    {left: 12, top: 128},
  ],
  [
    'without an anchor starts in the top left corner',
    {anchor: null, topInset: undefined},
    {left: 12, top: 20},
  ],
])('a popover %s', (_situation, place, style) => {
  // The overrides are spread last, so even `topInset: undefined` replaces 24. The function's
  // default of 0 then applies, which gives 12 + 8 = 20.
  expect(getAnchoredPopoverStyle({...layout, ...place})).toEqual(style)
})
