import {type FontFamilyDefinition, loadAsync, useFonts} from 'expo-font'
import {type FontsState, iconFont, sheetFont, textFonts} from './fontFiles'

const families = [...textFonts, sheetFont, iconFont].map(
  ({family, file, weights}): FontFamilyDefinition => ({
    fontFamily: family,
    fontDefinitions: [{path: file, weight: weights}],
  }),
)

// Nothing is drawn before they are there, so they are asked for while the script starts.
loadAsync(families).catch(() => {})

export const useAppFonts = (): FontsState => useFonts(families)
