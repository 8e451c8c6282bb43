import {getAnchoredPopoverStyle} from './anchoredPopover'

type Place = Parameters<typeof getAnchoredPopoverStyle>[0]

const room: Place = {
  anchor: {x: 40, y: 100, width: 80, height: 20},
  size: null,
  fallbackWidth: 280,
  fallbackHeight: 200,
  windowWidth: 360,
  windowHeight: 640,
  topInset: 24,
  bottomInset: 16,
}

test.each<[string, Partial<Place>, {left: number; top: number}]>([
  ['opens below its control', {}, {left: 40, top: 128}],
  [
    'opens above where there is more room',
    {anchor: {x: 40, y: 500, width: 80, height: 20}},
    {left: 40, top: 292},
  ],
  [
    'opens below where there is as much room',
    // 174 points on both sides.
    {anchor: {x: 40, y: 210, width: 80, height: 20}, windowHeight: 432},
    {left: 40, top: 204},
  ],
  [
    'goes by its own size once that is known',
    {size: {width: 340, height: 520}},
    {left: 12, top: 92},
  ],
  ['one taller than the window begins at its top', {fallbackHeight: 900}, {left: 40, top: 36}],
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
  ['without a control', {anchor: null, topInset: undefined}, {left: 12, top: 20}],
])('a popover %s', (_situation, place, style) => {
  expect(getAnchoredPopoverStyle({...room, ...place})).toEqual(style)
})
