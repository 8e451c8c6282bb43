import {useEffect} from 'react'
import {restoreLostFocus} from './restoreLostFocus'

/**
 * Restores the keyboard focus after the focused button was removed or disabled. Browsers would move it to
 * the page, and screen readers would start from the top. The focus moves to the control focused before, or
 * back to the button if it is soon enabled again.
 */
export function useRestoreLostFocus() {
  useEffect(restoreLostFocus, [])
}
