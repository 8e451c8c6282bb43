import {type FontFamilyDefinition, loadAsync, useFonts} from 'expo-font'
import {type FontsState, iconFont, sheetFont, textFonts} from './fontFiles'

const families = [...textFonts, sheetFont, iconFont].map(
  ({family, file, weights}): FontFamilyDefinition => ({
    fontFamily: family,
    fontDefinitions: [{path: file, weight: weights}],
  }),
)

// The first screen waits for the fonts, so start loading them on import.
loadAsync(families).catch(() => {})

export const useAppFonts = (): FontsState => useFonts(families)
