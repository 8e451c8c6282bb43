import type {CDPSession, Page} from 'playwright-core'
import {median} from './median'

const ROUNDS = 7

/** Returns the longest gap between two frames, in ms, while `work` runs. */
export async function longestFrameDuring(
  page: Page,
  work: () => Promise<unknown>,
): Promise<number> {
  await page.evaluate(() => {
    const frames = {longest: 0, last: performance.now(), isMeasuring: true}
    Object.assign(globalThis, {frames})
    const next = (at: number) => {
      frames.longest = Math.max(frames.longest, at - frames.last)
      frames.last = at
      if (frames.isMeasuring) requestAnimationFrame(next)
    }
    requestAnimationFrame(next)
  })
  await work()
  return page.evaluate(() => {
    const {frames} = globalThis as unknown as {frames: {longest: number; isMeasuring: boolean}}
    frames.isMeasuring = false
    return frames.longest
  })
}

/** Scrolls the list at full speed and returns the longest gap between two frames. */
function longestFrame(page: Page, client: CDPSession): Promise<number> {
  const {width, height} = page.viewportSize()!
  return longestFrameDuring(page, () =>
    client.send('Input.synthesizeScrollGesture', {
      x: width / 2,
      y: height / 2,
      yDistance: -16_000,
      speed: 6000,
      gestureSourceType: 'mouse',
    }),
  )
}

/** Scrolls the list in the middle of the page to the top. */
async function scrollToTop(page: Page) {
  const {width, height} = page.viewportSize()!
  await page.evaluate(
    ([x, y]) => {
      let element = document.elementFromPoint(x, y)
      for (; element; element = element.parentElement) element.scrollTop = 0
    },
    [width / 2, height / 2] as const,
  )
  await page.waitForTimeout(500)
}

/** Prints the longest frame while the visible list scrolls. */
export async function reportScrolling(page: Page, list: string) {
  const client = await page.context().newCDPSession(page)
  const frames: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // Every round starts at the top, so that it renders the same rows and doesn't reach the end.
    await scrollToTop(page)
    frames.push(await longestFrame(page, client))
  }
  console.log(
    `${list}: longest frame while scrolling ${median(frames).toFixed(0)} ms in the median round (goal 25; worst ${Math.max(...frames).toFixed(0)})`,
  )
}
