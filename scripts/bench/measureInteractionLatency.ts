import type {Locator, Page} from 'playwright-core'

/** What the page shows as soon as it has answered. */
interface Answer {
  /** Of something that can be seen. */
  selector: string
  /** When the answer is that something has gone. */
  isGone?: boolean
}

/** Nobody would wait longer. */
const LIMIT_MS = 20_000

/** From the press, by the event's own time, to the frame that shows its answer. */
export async function measureInteractionLatency(
  page: Page,
  target: Locator,
  answer: Answer,
): Promise<number> {
  await target.hover()
  // Listens before the press is sent: a press overtakes everything else that the page is told.
  const painted = await page.evaluateHandle(({selector, isGone = false}) => {
    const time = new Promise<number>(resolve => {
      addEventListener(
        'pointerup',
        event => {
          const look = () => {
            const shown = [...document.querySelectorAll(selector)]
            if (shown.some(element => element.checkVisibility()) === isGone)
              return void requestAnimationFrame(look)
            // Both come only after the frame in which the answer stood has been painted. While
            // something moves, the next frame overtakes the message.
            const end = () => resolve(performance.now() - event.timeStamp)
            const channel = new MessageChannel()
            channel.port1.onmessage = end
            channel.port2.postMessage(null)
            requestAnimationFrame(end)
          }
          requestAnimationFrame(look)
        },
        {once: true, capture: true},
      )
    })
    return {time}
  }, answer)
  // A click on the locator would also check in the page what it hits, and be measured with it.
  await page.mouse.down()
  await page.mouse.up()
  const answered = await Promise.race([
    painted.evaluate(({time}) => time),
    page.waitForTimeout(LIMIT_MS).then(() => null),
  ])
  if (answered === null) throw new Error(`No answer to a press on ${String(target)}`)
  return answered
}
