import {useSyncExternalStore} from 'react'
import {createStore} from './createStore'
import {type FontFile, type FontsState, iconFont, sheetFont, textFonts} from './fontFiles'

/** After this time the app renders with the browser's default font. */
const TIMEOUT_MS = 12_000
/** Delay until the first screen has rendered, even on a slow device. */
const AFTER_START_MS = 3000

const state = createStore<FontsState>([false, null])

const toFontFace = ({family, file, weights}: FontFile) =>
  `@font-face {font-family: "${family}"; src: url("${file}"); font-weight: ${weights}; font-display: swap}`

const style = document.createElement('style')
style.textContent = [...textFonts, sheetFont, iconFont].map(toFontFace).join('\n')
document.head.append(style)

const load = ({family}: FontFile) => document.fonts.load(`1em "${family}"`)

// The first screen waits for the fonts, so start loading them on import.
Promise.all(textFonts.map(load)).then(
  () => state.set([true, null]),
  (error: Error) => state.set([false, error]),
)
setTimeout(() => {
  if (!state.get()[0]) state.set([false, new Error('The fonts take too long')])
}, TIMEOUT_MS)
// The browser would load these fonts only when they are first used, perhaps offline.
load(iconFont).catch(() => {})
setTimeout(() => void load(sheetFont).catch(() => {}), AFTER_START_MS)

export const useAppFonts = (): FontsState => useSyncExternalStore(state.subscribe, state.get)
