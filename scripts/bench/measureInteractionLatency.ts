import type {Locator, Page} from 'playwright-core'

/** The change on the page that ends the measurement. */
interface ExpectedChange {
  /** Must match a visible element. */
  selector: string
  /** When true, waits until no visible element matches. */
  isGone?: boolean
}

const TIMEOUT_MS = 20_000

/**
 * Returns the ms from the press (the event's own time stamp) to the painted frame that shows the expected
 * change.
 */
export async function measureInteractionLatency(
  page: Page,
  target: Locator,
  expected: ExpectedChange,
): Promise<number> {
  await target.hover()
  // The listener must exist before the press is sent, because input events overtake other messages to the
  // page.
  const painted = await page.evaluateHandle(({selector, isGone = false}) => {
    const time = new Promise<number>(resolve => {
      addEventListener(
        'pointerup',
        event => {
          const checkPage = () => {
            const shown = [...document.querySelectorAll(selector)]
            if (shown.some(element => element.checkVisibility()) === isGone)
              return void requestAnimationFrame(checkPage)
            // Whichever comes first: the message or the next frame. Both follow the paint of this frame,
            // but during an animation the next frame comes before the message.
            const end = () => resolve(performance.now() - event.timeStamp)
            const channel = new MessageChannel()
            channel.port1.onmessage = end
            channel.port2.postMessage(null)
            requestAnimationFrame(end)
          }
          requestAnimationFrame(checkPage)
        },
        {once: true, capture: true},
      )
    })
    return {time}
  }, expected)
  // `locator.click()` also runs checks in the page, which would be included in the time.
  await page.mouse.down()
  await page.mouse.up()
  const latency = await Promise.race([
    painted.evaluate(({time}) => time),
    page.waitForTimeout(TIMEOUT_MS).then(() => null),
  ])
  if (latency === null) throw new Error(`The page didn't change after a press on ${String(target)}`)
  return latency
}
