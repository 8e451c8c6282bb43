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

/** Stored for the device, not per account. */
const PREFERENCE_KEY = 'tandeo.theme.preference'

const isPreference = (text: string | null): text is ThemePreference =>
  text === 'light' || text === 'dark' || text === 'system'

const ThemeContext = createContext<ThemeContextValue | null>(null)

export function ThemeProvider({children}: {children: ReactNode}) {
  const scheme = useColorScheme()
  const [preference, setPreferenceState] = useState<ThemePreference>('system')
  const chosenInThisRun = useRef(false)

  useEffect(() => {
    let mounted = true
    keyValueStore.getItem(PREFERENCE_KEY).then(
      stored => {
        // A choice made while the storage was being read is newer.
        if (mounted && !chosenInThisRun.current && isPreference(stored)) setPreferenceState(stored)
      },
      () => {},
    )
    return () => {
      mounted = false
    }
  }, [])

  const setPreference = useCallback((next: ThemePreference) => {
    chosenInThisRun.current = true
    setPreferenceState(next)
    // If saving fails, the choice applies only until the next start.
    keyValueStore.setItem(PREFERENCE_KEY, next).catch(() => {})
  }, [])

  const mode: ThemeMode =
    preference === 'system' ? (scheme === 'dark' ? 'dark' : 'light') : preference
  // Memoized, because all components that use the theme rerender when this object changes.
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
 * Returns styles for the current theme. They are created once per theme and factory, not per component,
 * since lists have hundreds of rows. Define the factory outside the component.
 */
export const useThemedStyles = <Styles,>(factory: StyleFactory<Styles>): Styles =>
  stylesFor(factory, useTheme())
