import {Platform} from 'react-native'

/**
 * Has a screen reader read a visible text after a control's label. React Native for the web ignores
 * `accessibilityHint`, so a browser gets the ID of that text.
 */
export const descriptionProps = (text: string, textId: string) =>
  Platform.OS === 'web' ? {'aria-describedby': textId} : {accessibilityHint: text}

/** Skips a visible text that the label of the control around it already contains. */
export const silentTextProps =
  Platform.OS === 'web' ? {'aria-hidden': true} : ({importantForAccessibility: 'no'} as const)
