import type {AnchorRect} from '@/ui/measureAnchor'
import {POPOVER_ANCHOR_GAP as GAP, POPOVER_SCREEN_MARGIN as MARGIN} from './constants'

interface PopoverLayout {
  /** The control that opened the popover; null if it couldn't be measured. */
  anchor: AnchorRect | null
  /** Null until the popover is laid out; the fallback size is used until then. */
  size: {width: number; height: number} | null
  fallbackWidth: number
  fallbackHeight: number
  windowWidth: number
  windowHeight: number
  topInset?: number
  bottomInset: number
}

/**
 * Returns a popover's top left corner in window coordinates: below its anchor, or above if there is
 * more space, and always inside the window.
 */
export function getAnchoredPopoverStyle({
  anchor,
  size,
  fallbackWidth,
  fallbackHeight,
  windowWidth,
  windowHeight,
  topInset = 0,
  bottomInset,
}: PopoverLayout): {left: number; top: number} {
  const width = size?.width ?? fallbackWidth
  const height = size?.height ?? fallbackHeight
  const highest = Math.max(MARGIN, topInset + MARGIN)
  const lowest = Math.max(highest, windowHeight - height - MARGIN - bottomInset)
  const rightmost = Math.max(MARGIN, windowWidth - width - MARGIN)

  const anchorTop = anchor ? anchor.y : highest
  const anchorBottom = anchor ? anchor.y + anchor.height : highest
  const roomBelow = windowHeight - anchorBottom - MARGIN - bottomInset
  const roomAbove = anchorTop - highest
  const opensBelow = roomBelow >= height || roomBelow >= roomAbove
  const top = opensBelow ? anchorBottom + GAP : anchorTop - height - GAP
  return {
    left: Math.min(rightmost, Math.max(MARGIN, anchor?.x ?? MARGIN)),
    top: Math.min(lowest, Math.max(highest, top)),
  }
}
