import {FlashList} from '@shopify/flash-list'
import {RVLayoutManager} from '@shopify/flash-list/dist/recyclerview/layout-managers/LayoutManager'
import {RecyclerViewManager} from '@shopify/flash-list/dist/recyclerview/RecyclerViewManager'
import {RenderStackManager} from '@shopify/flash-list/dist/recyclerview/RenderStackManager'

type Sync = (this: RenderStackManager, ...args: Parameters<RenderStackManager['sync']>) => void

const manager: {sync: Sync} = RenderStackManager.prototype
const {sync} = manager

/**
 * For @shopify/flash-list 2.3.3; remove when removed rows lose their view. FlashList sometimes keeps the
 * view of a removed row. The next row is then rendered twice, and a row that returns later is never
 * measured, which leaves a gap.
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
 * For @shopify/flash-list 2.3.3; remove when it ignores empty sizes. In browsers, a screen below another
 * one reports sizes of 0. FlashList would then be empty and lose its scroll position, so the last sizes are
 * kept.
 */
layouts.updateLayoutParams = function (windowSize, firstItemOffset) {
  if (hasSize(windowSize) || !this.hasLayout())
    updateLayoutParams.call(this, windowSize, firstItemOffset)
}
layouts.modifyChildrenLayout = function (rows, length) {
  const measured = rows.filter(({dimensions}) => hasSize(dimensions))
  return modifyChildrenLayout.call(this, measured, length)
}

/**
 * Heights in pixels: FlashList's estimate for rows that it hasn't measured yet, and that of a typical row.
 */
const DEFAULT_ESTIMATE = 200
const ROW_ESTIMATE = 70

const layoutManager = RVLayoutManager.prototype as unknown as {
  getEstimatedHeight: (this: RVLayoutManager, index: number) => number
}
const {getEstimatedHeight} = layoutManager

/**
 * For @shopify/flash-list 2.3.3; remove when the estimate is configurable. With an estimate that is too
 * high, FlashList renders only some of the visible rows, measures them and then renders the rest.
 */
layoutManager.getEstimatedHeight = function (index) {
  const height = getEstimatedHeight.call(this, index)
  return height === DEFAULT_ESTIMATE ? ROW_ESTIMATE : height
}

/** A virtualized list. */
export {FlashList as WindowedList}
