import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import {useColorScheme} from 'react-native'
import {keyValueStore} from '@/platform/keyValue'
import {type CardShadow, cardShadow, palettes, type ThemeMode, type ThemePalette} from './palettes'
import {TASK_COMPLETION_PALETTES} from './taskCompletion'

export type ThemePreference = ThemeMode | 'system'

export interface ThemeContextValue {
  preference: ThemePreference
  mode: ThemeMode
  colors: ThemePalette
  shadow: CardShadow
  setPreference: (preference: ThemePreference) => void
}

/** Belongs to the device, so every account on it shares the choice. */
const PREFERENCE_KEY = 'tandeo.theme.preference'

const isPreference = (text: string | null): text is ThemePreference =>
  text === 'light' || text === 'dark' || text === 'system'

const ThemeContext = createContext<ThemeContextValue | null>(null)

export function ThemeProvider({children}: {children: ReactNode}) {
  const scheme = useColorScheme()
  const [preference, choose] = useState<ThemePreference>('system')
  const chosenInThisRun = useRef(false)

  useEffect(() => {
    let mounted = true
    keyValueStore.getItem(PREFERENCE_KEY).then(
      stored => {
        // A choice made while the store was still reading is the newer one.
        if (mounted && !chosenInThisRun.current && isPreference(stored)) choose(stored)
      },
      () => {},
    )
    return () => {
      mounted = false
    }
  }, [])

  const setPreference = useCallback((next: ThemePreference) => {
    chosenInThisRun.current = true
    choose(next)
    // The look has changed already; a failed write only means that the next start forgets it.
    keyValueStore.setItem(PREFERENCE_KEY, next).catch(() => {})
  }, [])

  const mode: ThemeMode =
    preference === 'system' ? (scheme === 'dark' ? 'dark' : 'light') : preference
  // Identity matters: whoever reads the theme redraws when this object changes.
  const value = useMemo(
    () => ({preference, mode, colors: palettes[mode], shadow: cardShadow(mode), setPreference}),
    [preference, mode, setPreference],
  )
  return <ThemeContext value={value}>{children}</ThemeContext>
}

export function useTheme() {
  const value = useContext(ThemeContext)
  if (!value) throw new Error('useTheme must be used inside ThemeProvider')
  return value
}

export const useColors = () => useTheme().colors

export const useIsDark = () => useTheme().mode === 'dark'

export const useTaskCompletionColors = () => TASK_COMPLETION_PALETTES[useTheme().mode]

type StyleFactory<Styles> = (colors: ThemePalette, shadow: CardShadow) => Styles

const builtStyles = new WeakMap<StyleFactory<unknown>, Partial<Record<ThemeMode, unknown>>>()

function stylesFor<Styles>(
  factory: StyleFactory<Styles>,
  {mode, colors, shadow}: ThemeContextValue,
): Styles {
  let built = builtStyles.get(factory)
  if (!built) {
    built = {}
    builtStyles.set(factory, built)
  }
  return (built[mode] ??= factory(colors, shadow)) as Styles
}

/**
 * Builds a screen's styles once per theme, however many components draw with them: a list has hundreds
 * of rows. Define the factory outside the component.
 */
export const useThemedStyles = <Styles,>(factory: StyleFactory<Styles>): Styles =>
  stylesFor(factory, useTheme())
