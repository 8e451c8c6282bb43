import {haptics} from '@/platform/haptics'

export function playPinHaptic(kind: 'key' | 'success' | 'error'): void {
  if (kind === 'key') haptics.keyPress()
  else if (kind === 'success') haptics.confirm()
  else haptics.reject()
}
