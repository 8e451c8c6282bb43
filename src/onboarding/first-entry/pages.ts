import type {FirstEntryFlow} from './flow'

export const PAGE = {ai: 0, notifications: 1, biometrics: 2, pin: 3, training: 4} as const
export const PAGE_COUNT = 5
const LAST_PAGE = PAGE_COUNT - 1

/** What decides where the user may go. */
export interface PagerFacts {
  flow: FirstEntryFlow
  isAwaitingAi: boolean
}

export const isPageDone = ({flow, isAwaitingAi}: PagerFacts, page: number): boolean =>
  [
    !isAwaitingAi,
    flow.notificationsCompleted,
    flow.biometricsCompleted,
    flow.pinCompleted === true,
  ][page] ?? false

export function firstOpenPage(facts: PagerFacts): number {
  const open = [0, 1, 2, 3].find(page => !isPageDone(facts, page))
  return open ?? LAST_PAGE
}

/** Once AI has been decided on, nobody comes back to that page. */
export const minimumPage = ({isAwaitingAi}: PagerFacts) =>
  isAwaitingAi ? PAGE.ai : PAGE.notifications

export const clampPage = (facts: PagerFacts, page: number) =>
  Math.min(Math.max(page, minimumPage(facts)), LAST_PAGE)

/** In points; shorter ones spring back. */
const SWIPE = 56

/** A finger that has only begun to move may still want to press or to scroll. */
export const isSwipe = (dx: number, dy: number) => Math.abs(dx) > 12 && Math.abs(dx) > Math.abs(dy)

/** How far the pages follow the finger: not at all where there is nowhere to go. */
export function dragOffset(facts: PagerFacts, page: number, dx: number): number {
  const isStuck = dx > 0 ? page <= minimumPage(facts) : !isPageDone(facts, page)
  return isStuck ? 0 : dx
}

export function pageAfterSwipe(facts: PagerFacts, page: number, dx: number): number {
  if (dx <= -SWIPE && isPageDone(facts, page)) return clampPage(facts, page + 1)
  if (dx >= SWIPE) return clampPage(facts, page - 1)
  return page
}
