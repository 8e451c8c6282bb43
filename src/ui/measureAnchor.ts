import type {ComponentRef} from 'react'
import {Keyboard, type View} from 'react-native'

/** Where a control stands in the window, in points. A popover opens beside it. */
export interface AnchorRect {
  x: number
  y: number
  width: number
  height: number
}

/** A keyboard that never reports its end must not keep a picker shut. */
const KEYBOARD_TIMEOUT_MS = 400

function waitForKeyboardHidden(): Promise<void> {
  if (!Keyboard.isVisible()) {
    // Also takes the focus off a text field where no keyboard is reported, as in the browser.
    Keyboard.dismiss()
    return Promise.resolve()
  }
  return new Promise(resolve => {
    const done = () => {
      clearTimeout(patience)
      hidden.remove()
      resolve()
    }
    const hidden = Keyboard.addListener('keyboardDidHide', done)
    const patience = setTimeout(done, KEYBOARD_TIMEOUT_MS)
    Keyboard.dismiss()
  })
}

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))

/**
 * Where the control that opens a picker stands, once the keyboard has gone and the sheet has come
 * down with it. Null for a control that is not on the screen.
 */
export async function measureAnchor(
  control: ComponentRef<typeof View> | null,
): Promise<AnchorRect | null> {
  // A sheet that comes down takes up to three frames to settle; what else the press closes takes one.
  const frames = Keyboard.isVisible() ? 3 : 1
  await waitForKeyboardHidden()
  for (let frame = 0; frame < frames; frame++) await nextFrame()
  if (!control) return null
  return new Promise(resolve => {
    const unanswered = setTimeout(resolve, 100, null)
    control.measureInWindow((x, y, width, height) => {
      clearTimeout(unanswered)
      resolve(width > 0 && height > 0 ? {x, y, width, height} : null)
    })
  })
}
