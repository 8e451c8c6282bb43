import type {ThemePreference} from '@/ui/theme/ThemeProvider'

/** Every language under its own name, whatever language the app is in. */
export const SETTINGS_LANGUAGE_OPTIONS = [
  {label: 'English', value: 'en'},
  {label: 'Русский', value: 'ru'},
  {label: 'Español', value: 'es'},
] as const

export const APPEARANCE_OPTIONS = [
  {labelKey: 'appearanceSystem', value: 'system'},
  {labelKey: 'appearanceLight', value: 'light'},
  {labelKey: 'appearanceDark', value: 'dark'},
] as const satisfies {labelKey: string; value: ThemePreference}[]
