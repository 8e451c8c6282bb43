import type {CDPSession, Page} from 'playwright-core'
import {median} from './median'

const ROUNDS = 7

/** The longest gap between two frames while something goes on in the page. */
export async function longestFrameDuring(
  page: Page,
  work: () => Promise<unknown>,
): Promise<number> {
  await page.evaluate(() => {
    const frames = {longest: 0, last: performance.now(), runs: true}
    Object.assign(globalThis, {frames})
    const next = (at: number) => {
      frames.longest = Math.max(frames.longest, at - frames.last)
      frames.last = at
      if (frames.runs) requestAnimationFrame(next)
    }
    requestAnimationFrame(next)
  })
  await work()
  return page.evaluate(() => {
    const {frames} = globalThis as unknown as {frames: {longest: number; runs: boolean}}
    frames.runs = false
    return frames.longest
  })
}

/** The longest gap between two frames while the list scrolls at full speed. */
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

/** Scrolls the list in the middle of the page to its first row. */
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

/** Says how evenly the list that is in view scrolls. */
export async function reportScrolling(page: Page, list: string) {
  const client = await page.context().newCDPSession(page)
  const frames: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // Each round has the same rows to render, and a list has an end.
    await scrollToTop(page)
    frames.push(await longestFrame(page, client))
  }
  console.log(
    `${list}: longest frame while scrolling ${median(frames).toFixed(0)} ms in the median round (goal 25; worst ${Math.max(...frames).toFixed(0)})`,
  )
}
