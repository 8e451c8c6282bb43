type Scroll = (this: Element, ...scrollArguments: unknown[]) => void

/**
 * Disables smooth scrolling when the user prefers reduced motion, because browsers ignore that setting for
 * scrolling by script.
 */
export function reduceScrollMotion() {
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
  // React Native Web scrolls every view with this method.
  const prototype = Element.prototype as unknown as {scroll: Scroll}
  const originalScroll: Scroll = prototype.scroll
  prototype.scroll = function (...scrollArguments) {
    const [options] = scrollArguments
    const mustBeInstant = reducedMotion.matches && typeof options === 'object'
    originalScroll.apply(
      this,
      mustBeInstant ? [{...options, behavior: 'instant'}] : scrollArguments,
    )
  }
}
