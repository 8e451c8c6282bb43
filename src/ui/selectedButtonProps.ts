import {Platform} from 'react-native'

/** Says of a button that it is the chosen one. A browser knows buttons that are pressed, not selected ones. */
export const selectedButtonProps = (isChosen: boolean) =>
  Platform.OS === 'web' ? {'aria-pressed': isChosen} : {'aria-selected': isChosen}
