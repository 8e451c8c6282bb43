import {useEffect} from 'react'
import {restoreLostFocus} from './restoreLostFocus'

/**
 * A button that goes with its press, or rests until its work is done, would drop the keyboard's focus to
 * the page, and a screen reader begin from the top. So the focus returns to where it was before in what
 * stood around the button, or to the button itself if it can soon be pressed again.
 */
export function useRestoreLostFocus() {
  useEffect(restoreLostFocus, [])
}
