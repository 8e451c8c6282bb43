import {FlashList} from '@shopify/flash-list'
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

/** A list of which only the rows in view cost anything. */
export {FlashList as WindowedList}
