/** Sizes of the loaders in pixels, depending on the window. */

export const orbSize = (windowWidth: number) => (windowWidth >= 600 ? 104 : 88)

export const fullScreenOrbSize = (windowWidth: number) =>
  windowWidth >= 600 ? 400 : Math.min(320, windowWidth - 36)

export function tabOrbSize(windowWidth: number, windowHeight: number) {
  if (windowWidth >= 700) return 240
  return windowWidth <= 320 || windowHeight <= 568 ? 176 : 200
}
