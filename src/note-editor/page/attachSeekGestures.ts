/** Every press on the waveform is followed by a click event, which must not seek again. */
const CLICK_AFTER_SEEK_MS = 400

/** Calls `seek` with the x position of a finger or the mouse on the waveform. */
export function attachSeekGestures(
  wave: HTMLElement,
  seek: (x: number) => void,
  signal: AbortSignal,
) {
  let isDragging = false
  let lastSeek = -Infinity

  const markSeek = (event: Event) => {
    event.preventDefault()
    lastSeek = Date.now()
  }
  wave.addEventListener(
    'pointerdown',
    event => {
      markSeek(event)
      isDragging = true
      wave.setPointerCapture(event.pointerId)
      seek(event.clientX)
    },
    {signal},
  )
  wave.addEventListener('pointermove', event => isDragging && seek(event.clientX), {signal})
  wave.addEventListener(
    'pointerup',
    event => {
      if (isDragging) seek(event.clientX)
      isDragging = false
    },
    {signal},
  )
  const stopDragging = () => void (isDragging = false)
  wave.addEventListener('pointercancel', stopDragging, {signal})
  const onTouch = (event: TouchEvent) => {
    const touch = event.touches[0] ?? event.changedTouches[0]
    if (!touch || (event.type !== 'touchstart' && !isDragging)) return
    markSeek(event)
    isDragging = event.type !== 'touchend'
    seek(touch.clientX)
  }
  for (const name of ['touchstart', 'touchmove', 'touchend'] as const)
    wave.addEventListener(name, onTouch, {signal, passive: false})
  wave.addEventListener('touchcancel', stopDragging, {signal})
  wave.addEventListener(
    'click',
    event => {
      if (Date.now() - lastSeek < CLICK_AFTER_SEEK_MS) return
      lastSeek = Date.now()
      seek(event.clientX)
    },
    {signal},
  )
}
