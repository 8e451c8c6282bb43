import type {FirstEntryFlow} from './flow'

export const PAGE = {ai: 0, notifications: 1, biometrics: 2, pin: 3, training: 4} as const
export const PAGE_COUNT = 5
const LAST_PAGE = PAGE_COUNT - 1

/** Determines which pages the user can reach. */
export interface PagerFacts {
  flow: FirstEntryFlow
  isAwaitingAi: boolean
}

export const isOnboardingPageDone = ({flow, isAwaitingAi}: PagerFacts, page: number): boolean =>
  [
    !isAwaitingAi,
    flow.notificationsCompleted,
    flow.biometricsCompleted,
    flow.pinCompleted === true,
  ][page] ?? false

export function firstOpenPage(facts: PagerFacts): number {
  const open = [0, 1, 2, 3].find(page => !isOnboardingPageDone(facts, page))
  return open ?? LAST_PAGE
}

/** The first reachable page. The AI page can't be reached again after the choice. */
export const minimumPage = ({isAwaitingAi}: PagerFacts) =>
  isAwaitingAi ? PAGE.ai : PAGE.notifications

export const clampPage = (facts: PagerFacts, page: number) =>
  Math.min(Math.max(page, minimumPage(facts)), LAST_PAGE)

/** Minimum length of a swipe that changes the page, in points. */
const MIN_SWIPE_DISTANCE = 56

/** Returns false for short movements, which may become a tap or a vertical scroll. */
export const isSwipe = (dx: number, dy: number) => Math.abs(dx) > 12 && Math.abs(dx) > Math.abs(dy)

/** Returns how far the pages move with the finger: 0 when there is no page in that direction. */
export function getDragOffset(facts: PagerFacts, page: number, dx: number): number {
  const isBlocked = dx > 0 ? page <= minimumPage(facts) : !isOnboardingPageDone(facts, page)
  return isBlocked ? 0 : dx
}

export function getPageAfterSwipe(facts: PagerFacts, page: number, dx: number): number {
  if (dx <= -MIN_SWIPE_DISTANCE && isOnboardingPageDone(facts, page))
    return clampPage(facts, page + 1)
  if (dx >= MIN_SWIPE_DISTANCE) return clampPage(facts, page - 1)
  return page
}
