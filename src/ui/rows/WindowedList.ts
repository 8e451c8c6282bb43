import {FlashList} from '@shopify/flash-list'
import {RVLayoutManager} from '@shopify/flash-list/dist/recyclerview/layout-managers/LayoutManager'
import {RecyclerViewManager} from '@shopify/flash-list/dist/recyclerview/RecyclerViewManager'
import {RenderStackManager} from '@shopify/flash-list/dist/recyclerview/RenderStackManager'

type Sync = (this: RenderStackManager, ...args: Parameters<RenderStackManager['sync']>) => void

const manager: {sync: Sync} = RenderStackManager.prototype
const {sync} = manager

/**
 * The package sometimes keeps the view of a row that has gone. The row that moves up into its place is
 * then drawn twice, and one that comes back later is never measured, which leaves a gap below it.
 */
manager.sync = function (keyOf, typeOf, wanted, length) {
  sync.call(this, keyOf, typeOf, wanted, length)
  const views = this.getRenderStack()
  for (const [view, {index, stableId}] of views) {
    if (index >= length || keyOf(index) !== stableId) views.delete(view)
  }
}

type Sizes = Pick<RecyclerViewManager<unknown>, 'updateLayoutParams' | 'modifyChildrenLayout'>
interface Size {
  width: number
  height: number
}

const hasSize = ({width, height}: Size) => width > 0 || height > 0

const layouts: Sizes & Pick<RecyclerViewManager<unknown>, 'hasLayout'> =
  RecyclerViewManager.prototype
const {updateLayoutParams, modifyChildrenLayout} = layouts

/**
 * In a browser, a screen under another one measures nothing at all. The list keeps what it knew, or it
 * would be empty at the return and stand at its top again.
 */
layouts.updateLayoutParams = function (windowSize, firstItemOffset) {
  if (hasSize(windowSize) || !this.hasLayout())
    updateLayoutParams.call(this, windowSize, firstItemOffset)
}
layouts.modifyChildrenLayout = function (rows, length) {
  const measured = rows.filter(({dimensions}) => hasSize(dimensions))
  return modifyChildrenLayout.call(this, measured, length)
}

/** In points. What the package takes any row for until it has measured one of its type, and about what most are. */
const UNMEASURED = 200
const LIKELY = 70

const guesses = RVLayoutManager.prototype as unknown as {
  getEstimatedHeight: (this: RVLayoutManager, index: number) => number
}
const {getEstimatedHeight} = guesses

/** A list that takes its rows for too high draws some of those in view, measures them, and draws the rest. */
guesses.getEstimatedHeight = function (index) {
  const height = getEstimatedHeight.call(this, index)
  return height === UNMEASURED ? LIKELY : height
}

/** A list of which only the rows in view cost anything. */
export {FlashList as WindowedList}
