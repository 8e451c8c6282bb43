import type {AnchorRect} from '@/ui/measureAnchor'
import {POPOVER_ANCHOR_GAP as GAP, POPOVER_SCREEN_MARGIN as MARGIN} from './constants'

interface PopoverPlace {
  /** Null for a control that could not be measured. */
  anchor: AnchorRect | null
  /** Null until the popover was laid out; the fallback counts meanwhile. */
  size: {width: number; height: number} | null
  fallbackWidth: number
  fallbackHeight: number
  windowWidth: number
  windowHeight: number
  topInset?: number
  bottomInset: number
}

/**
 * Where a popover's corner goes, in points of the window: below its control, or above it where there
 * is more room, and never over the window's edges.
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
}: PopoverPlace): {left: number; top: number} {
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
