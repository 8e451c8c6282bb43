import type {AnchorRect} from '@/ui/measureAnchor'

const SCREEN_MARGIN = 12

interface PickerRoom {
  windowWidth: number
  windowHeight: number
  topInset: number
  bottomInset: number
}

/**
 * A picker opens upwards, `gap` above the control that opened it. One that is too tall for the room
 * there comes down over the control, and never starts above the safe area.
 */
export function placePicker(
  anchor: AnchorRect | null,
  size: {width: number; height: number},
  room: PickerRoom,
  gap: number,
): {left: number; bottom: number; maxHeight: number} {
  const lowest = SCREEN_MARGIN + room.bottomInset
  const highest = room.windowHeight - room.topInset - SCREEN_MARGIN
  const rightLimit = Math.max(SCREEN_MARGIN, room.windowWidth - size.width - SCREEN_MARGIN)
  const wanted = anchor ? room.windowHeight - anchor.y + gap : lowest
  return {
    left: Math.min(rightLimit, Math.max(SCREEN_MARGIN, anchor?.x ?? SCREEN_MARGIN)),
    bottom: Math.max(lowest, Math.min(wanted, highest - size.height)),
    maxHeight: Math.max(0, highest - lowest),
  }
}
