import type {AnchorRect} from '@/ui/measureAnchor'

const SCREEN_MARGIN = 12

interface AvailableSpace {
  windowWidth: number
  windowHeight: number
  topInset: number
  bottomInset: number
}

/**
 * Returns the position of a picker, `gap` above the control that opened it. If there isn't enough space, it overlaps
 * the control and stays inside the safe area.
 */
export function placePicker(
  anchor: AnchorRect | null,
  size: {width: number; height: number},
  availableSpace: AvailableSpace,
  gap: number,
): {left: number; bottom: number; maxHeight: number} {
  const lowest = SCREEN_MARGIN + availableSpace.bottomInset
  const highest = availableSpace.windowHeight - availableSpace.topInset - SCREEN_MARGIN
  const rightLimit = Math.max(
    SCREEN_MARGIN,
    availableSpace.windowWidth - size.width - SCREEN_MARGIN,
  )
  const preferredBottom = anchor ? availableSpace.windowHeight - anchor.y + gap : lowest
  return {
    left: Math.min(rightLimit, Math.max(SCREEN_MARGIN, anchor?.x ?? SCREEN_MARGIN)),
    bottom: Math.max(lowest, Math.min(preferredBottom, highest - size.height)),
    maxHeight: Math.max(0, highest - lowest),
  }
}
