import {FontDisplay, type FontFamilyDefinition, loadAsync, useFonts} from 'expo-font'
import {useEffect} from 'react'
import {Ionicons} from './ionicons'

const rubik = require('../../assets/fonts/Rubik-VariableFont_wght.ttf')

const family = (fontFamily: string, path: number, weights: string): FontFamilyDefinition => ({
  fontFamily,
  // The browser needs the range to vary the weight; the phone reads it from the file.
  fontDefinitions: [{path, weight: weights, display: FontDisplay.SWAP}],
})

/** A single cut serves every weight as it is drawn: the browser must not thicken it. */
const oneCut = '100 900'

const families = [
  family('Rubik', rubik, '400 900'),
  family('Rubik:Regular', rubik, '400 900'),
  family('CaveatRegular', require('../../assets/fonts/Caveat-Regular.ttf'), oneCut),
  family('CaveatSemiBold', require('../../assets/fonts/Caveat-SemiBold.ttf'), oneCut),
  family('PlushTrialMedium', require('../../assets/fonts/Plush-Trial-Medium.otf'), oneCut),
]

/** Left alone, icons fetch their face when the first one is drawn: without a connection perhaps. */
const loadIcons = () => Ionicons.loadFont().catch(() => {})

// Nothing is drawn before they are there, so they are asked for while the script starts.
loadAsync(families).catch(() => {})

/** Registers the app's faces and says whether they are there, or why not. */
export function useAppFonts(): [loaded: boolean, error: Error | null] {
  useEffect(() => void loadIcons(), [])
  return useFonts(families)
}
