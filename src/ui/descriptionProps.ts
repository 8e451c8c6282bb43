import {Platform} from 'react-native'

/**
 * Makes screen readers read a visible text after a control's label. React Native Web ignores
 * `accessibilityHint`, so browsers get the text's ID.
 */
export const descriptionProps = (text: string, textId: string) =>
  Platform.OS === 'web' ? {'aria-describedby': textId} : {accessibilityHint: text}

/** Hides a visible text from screen readers if the control's label already contains it. */
export const silentTextProps =
  Platform.OS === 'web' ? {'aria-hidden': true} : ({importantForAccessibility: 'no'} as const)
