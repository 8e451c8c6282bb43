type Scroll = (this: Element, ...place: unknown[]) => void

/** A browser glides whenever a script asks it to, also where the system's settings ask for less motion. */
export function reduceScrollMotion() {
  const calm = matchMedia('(prefers-reduced-motion: reduce)')
  // What React Native scrolls every view with.
  const prototype = Element.prototype as unknown as {scroll: Scroll}
  const glide: Scroll = prototype.scroll
  prototype.scroll = function (...place) {
    const [options] = place
    const isGliding = calm.matches && typeof options === 'object'
    glide.apply(this, isGliding ? [{...options, behavior: 'instant'}] : place)
  }
}
