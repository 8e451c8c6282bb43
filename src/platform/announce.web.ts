import type {Announce} from './types'

let region: HTMLElement | undefined

/** A browser reads out what changes in such a place; it has to stand there before. */
export const announce: Announce = text => {
  if (!region) {
    region = document.createElement('div')
    region.setAttribute('aria-live', 'polite')
    Object.assign(region.style, {position: 'absolute', width: '1px', height: '1px', opacity: '0'})
    region.style.overflow = 'hidden'
    document.body.append(region)
  }
  const place = region
  place.textContent = ''
  requestAnimationFrame(() => void (place.textContent = text))
}
