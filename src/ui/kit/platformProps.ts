import {Platform} from 'react-native'

/** Sets the color of a switch's thumb. React Native Web needs a second prop for the "on" state. */
export const switchThumbProps = (color: string) => ({thumbColor: color, activeThumbColor: color})

/** Titles and tab labels don't shrink on this platform; their line limit truncates them. */
export const autoShrinkTextProps = (_scale?: number) => ({})

/**
 * In browsers, "on-drag" also reacts to scrolling by the browser itself, for example to a newly focused
 * field, and would blur that field.
 */
export const KEYBOARD_DISMISSAL = Platform.OS === 'web' ? 'none' : 'on-drag'
