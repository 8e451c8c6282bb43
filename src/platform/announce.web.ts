import type {Announce} from './types'

/**
 * Screen readers announce changes in an `aria-live` region. It must exist for a while before the first change, so it is
 * created when this module loads.
 */
const liveRegion = document.createElement('div')
liveRegion.setAttribute('aria-live', 'polite')
Object.assign(liveRegion.style, {position: 'fixed', width: '1px', height: '1px', opacity: '0'})
liveRegion.style.overflow = 'hidden'
document.body.append(liveRegion)

export const announce: Announce = text => {
  liveRegion.textContent = ''
  requestAnimationFrame(() => void (liveRegion.textContent = text))
}
