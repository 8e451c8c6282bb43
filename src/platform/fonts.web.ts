import {useSyncExternalStore} from 'react'
import {createStore} from './createStore'
import {type FontFile, type FontsState, iconFont, sheetFont, textFonts} from './fontFiles'

/** Whoever waits longer reads the browser's own face. */
const LIMIT_MS = 12_000
/** The first screen stands by then, also on a slow device. */
const AFTER_START_MS = 3000

const state = createStore<FontsState>([false, null])

const face = ({family, file, weights}: FontFile) =>
  `@font-face {font-family: "${family}"; src: url("${file}"); font-weight: ${weights}; font-display: swap}`

const style = document.createElement('style')
style.textContent = [...textFonts, sheetFont, iconFont].map(face).join('\n')
document.head.append(style)

const load = ({family}: FontFile) => document.fonts.load(`1em "${family}"`)

// Nothing is drawn before they are there, so they are asked for while the script starts.
Promise.all(textFonts.map(load)).then(
  () => state.set([true, null]),
  (error: Error) => state.set([false, error]),
)
setTimeout(() => {
  if (!state.get()[0]) state.set([false, new Error('The fonts take too long')])
}, LIMIT_MS)
// Left alone they are fetched when something is first drawn with them: without a connection perhaps.
load(iconFont).catch(() => {})
setTimeout(() => void load(sheetFont).catch(() => {}), AFTER_START_MS)

export const useAppFonts = (): FontsState => useSyncExternalStore(state.subscribe, state.get)
