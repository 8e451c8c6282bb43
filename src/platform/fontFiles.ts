export interface FontFile {
  family: string
  /** The bundler's word for it: a number on the phone, an address in the browser. */
  file: number | string
  /** The browser needs the range to vary the weight; the phone reads it from the file. */
  weights: string
}

/** A single cut serves every weight as it is drawn: the browser must not thicken it. */
const ONE_CUT = '100 900'

const rubik = require('../../assets/fonts/Rubik-VariableFont_wght.ttf')

export const textFonts: readonly FontFile[] = [
  {family: 'Rubik', file: rubik, weights: '400 900'},
  {family: 'Rubik:Regular', file: rubik, weights: '400 900'},
  {
    family: 'CaveatRegular',
    file: require('../../assets/fonts/Caveat-Regular.ttf'),
    weights: ONE_CUT,
  },
  {
    family: 'PlushTrialMedium',
    file: require('../../assets/fonts/Plush-Trial-Medium.otf'),
    weights: ONE_CUT,
  },
]

/** Of headings that stand in sheets alone. */
export const sheetFont: FontFile = {
  family: 'CaveatSemiBold',
  file: require('../../assets/fonts/Caveat-SemiBold.ttf'),
  weights: ONE_CUT,
}

export const iconFont: FontFile = {
  family: 'ionicons',
  file: require('@expo/vector-icons/build/vendor/react-native-vector-icons/Fonts/Ionicons.ttf'),
  weights: ONE_CUT,
}

/** Whether the app's faces are there, or why not. */
export type FontsState = [loaded: boolean, error: Error | null]
