import {fullScreenOrbSize, orbSize, tabOrbSize} from './sizes'

test.each([
  ['a tablet', 700, 900, {orb: 104, fullScreen: 400, tab: 240}],
  ['just a wide window', 600, 900, {orb: 104, fullScreen: 400, tab: 200}],
  ['just a narrow window', 599, 900, {orb: 88, fullScreen: 320, tab: 200}],
  ['a small phone', 340, 800, {orb: 88, fullScreen: 304, tab: 200}],
  ['the narrowest phone', 320, 800, {orb: 88, fullScreen: 284, tab: 176}],
  ['a low window', 400, 568, {orb: 88, fullScreen: 320, tab: 176}],
])('%s', (_window, width, height, sizes) => {
  expect({
    orb: orbSize(width),
    fullScreen: fullScreenOrbSize(width),
    tab: tabOrbSize(width, height),
  }).toEqual(sizes)
})
