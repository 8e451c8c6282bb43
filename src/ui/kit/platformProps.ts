import {Platform} from 'react-native'

/** Gives an on/off switch a thumb of this colour. The browser's switch has a second one for "on". */
export const switchThumbProps = (color: string) => ({thumbColor: color, activeThumbColor: color})

/** Titles and tab labels keep their size here: what is too long is cut by its line limit. */
export const autoShrinkTextProps = (_scale?: number) => ({})

/** A browser takes every scroll for a drag, its own to the field just focused too, and would leave the field. */
export const KEYBOARD_DISMISSAL = Platform.OS === 'web' ? 'none' : 'on-drag'
