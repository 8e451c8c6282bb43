export interface FontFile {
  family: string
  /** The result of `require`: an asset ID on the phone, a URL in the browser. */
  file: number | string
  /** Range of font weights for `@font-face`. Android reads it from the file. */
  weights: string
}

/** For a font with a single weight: covers all weights, so that the browser doesn't synthesize a bold one. */
const ALL_WEIGHTS = '100 900'

const rubik = require('../../assets/fonts/Rubik-VariableFont_wght.ttf')

export const textFonts: readonly FontFile[] = [
  {family: 'Rubik', file: rubik, weights: '400 900'},
  {family: 'Rubik:Regular', file: rubik, weights: '400 900'},
  {
    family: 'CaveatRegular',
    file: require('../../assets/fonts/Caveat-Regular.ttf'),
    weights: ALL_WEIGHTS,
  },
  {
    family: 'PlushTrialMedium',
    file: require('../../assets/fonts/Plush-Trial-Medium.otf'),
    weights: ALL_WEIGHTS,
  },
]

/** For headings that only appear in sheets. */
export const sheetFont: FontFile = {
  family: 'CaveatSemiBold',
  file: require('../../assets/fonts/Caveat-SemiBold.ttf'),
  weights: ALL_WEIGHTS,
}

export const iconFont: FontFile = {
  family: 'ionicons',
  file: require('@expo/vector-icons/build/vendor/react-native-vector-icons/Fonts/Ionicons.ttf'),
  weights: ALL_WEIGHTS,
}

/** Whether the fonts have loaded, or the error. */
export type FontsState = [loaded: boolean, error: Error | null]
