import {useState} from 'react'
import {Dimensions, Platform, useWindowDimensions} from 'react-native'
import {useKeyboardLift} from './useKeyboardLift'

/**
 * Since the app is drawn behind the system bars, Android doesn't resize its window for the keyboard, so the
 * sheet must avoid it. In split screen, Android moves the window itself, and the package would calculate
 * the keyboard's height from the screen's edge.
 */
export function useSheetKeyboardMode(visible: boolean) {
  const lift = useKeyboardLift()
  const {isSplit, screenHeight} = measureScreen(useWindowDimensions())
  const [initialHeight, setInitialHeight] = useState(screenHeight)
  if (!visible && initialHeight !== screenHeight) setInitialHeight(screenHeight)
  // The package keeps the screen height from when the sheet opened, so after a rotation the keyboard's
  // height is applied here.
  const isRotated = visible && initialHeight !== screenHeight && !isSplit
  return {
    mode: isSplit || isRotated ? 'adjustResize' : 'adjustPan',
    lift: isRotated ? lift : 0,
  } as const
}

/** Split screen: two apps, one above the other. A floating window is also narrower than the screen. */
function measureScreen({width, height}: {width: number; height: number}) {
  const screen = Dimensions.get('screen')
  return {
    isSplit: Platform.OS === 'android' && width >= screen.width && height < 0.85 * screen.height,
    screenHeight: screen.height,
  }
}
