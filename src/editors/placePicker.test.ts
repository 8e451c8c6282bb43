import {placePicker} from './placePicker'

const room = {windowWidth: 360, windowHeight: 640, topInset: 24, bottomInset: 16}
const chip = (x: number, y: number) => ({x, y, width: 90, height: 34})
const card = (height: number) => ({width: 280, height})

test.each([
  ['above its control', chip(20, 500), card(212), {left: 20, bottom: 148}],
  ['shifted left at the right edge', chip(300, 500), card(212), {left: 68, bottom: 148}],
  [
    'too tall for the room above: from the safe area down',
    chip(20, 500),
    card(500),
    {left: 20, bottom: 104},
  ],
  ['taller than the window: as much as there is', chip(20, 500), card(900), {left: 20, bottom: 28}],
  ['control scrolled below the window', chip(20, 700), card(212), {left: 20, bottom: 28}],
  ['control not measured', null, card(212), {left: 12, bottom: 28}],
])('%s', (_situation, anchor, size, expected) => {
  const place = placePicker(anchor, size, room, 8)
  expect(place).toMatchObject(expected)
  const height = Math.min(size.height, place.maxHeight)
  expect(room.windowHeight - place.bottom - height).toBeGreaterThanOrEqual(room.topInset + 12)
})
