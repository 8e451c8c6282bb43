import {Platform} from 'react-native'

/**
 * Marks a button as selected for screen readers. ARIA has no selected buttons, so browsers get
 * `aria-pressed`.
 */
export const selectedButtonProps = (isChosen: boolean) =>
  Platform.OS === 'web' ? {'aria-pressed': isChosen} : {'aria-selected': isChosen}
