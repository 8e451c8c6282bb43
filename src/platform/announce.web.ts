import type {Announce} from './types'

let region: HTMLElement | undefined

/** Screen readers announce changes in an `aria-live` region, which must exist before the change. */
export const announce: Announce = text => {
  if (!region) {
    region = document.createElement('div')
    region.setAttribute('aria-live', 'polite')
    Object.assign(region.style, {position: 'absolute', width: '1px', height: '1px', opacity: '0'})
    region.style.overflow = 'hidden'
    document.body.append(region)
  }
  const liveRegion = region
  liveRegion.textContent = ''
  requestAnimationFrame(() => void (liveRegion.textContent = text))
}
