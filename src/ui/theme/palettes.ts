/**
 * Defines the colors, corner radii and card shadow that the theme is built from. ThemeProvider
 * picks a palette and a shadow by mode and passes them on together, while the constants taken from
 * the light theme stay the same in both modes. Project labels mix `ink` and `surface` into their
 * own colors in the dark theme, so those two must remain hex colors of three or six digits;
 * otherwise mixHex returns the label's color unmixed.
 */
export type ThemeMode = 'light' | 'dark'

export interface ThemePalette {
  background: string
  surface: string
  /** Soft fills: icon buttons, tracks, tiles. */
  cream: string
  creamStrong: string
  /** Titles, icons and primary text. */
  ink: string
  text: string
  muted: string
  faint: string
  border: string
  /**
   * Equals `ink` in the light palette but `creamStrong` in the dark one, so text on it needs
   * `selectedInk`.
   */
  selectedFill: string
  /** Text and icons on `selectedFill`. */
  selectedInk: string
  /** A raised item on a soft track. */
  raisedFill: string
  blue: string
  blueSoft: string
  green: string
  greenSoft: string
  amber: string
  amberSoft: string
  rose: string
  roseSoft: string
  violet: string
  violetSoft: string
}

export const palettes: Record<ThemeMode, ThemePalette> = {
  light: {
    background: '#fffefb',
    surface: '#ffffff',
    cream: '#f7f2ea',
    creamStrong: '#efe4d5',
    ink: '#101112',
    text: '#1f2933',
    muted: '#7c746a',
    faint: '#a9a29a',
    border: '#eadfce',
    selectedFill: '#101112',
    selectedInk: '#fffefb',
    raisedFill: '#ffffff',
    blue: '#3565d8',
    blueSoft: '#e7eefc',
    green: '#0f8f6f',
    greenSoft: '#e6f5ef',
    amber: '#c47a11',
    amberSoft: '#fff2d7',
    rose: '#bd4a57',
    roseSoft: '#fde9ec',
    violet: '#7257c7',
    violetSoft: '#f0ecff',
  },
  dark: {
    background: '#221f1c',
    surface: '#322f2a',
    cream: '#3d3934',
    creamStrong: '#514b43',
    ink: '#f6f4ee',
    text: '#e7e2da',
    muted: '#b3aa9e',
    faint: '#897e70',
    border: '#48433c',
    selectedFill: '#514b43',
    selectedInk: '#f6f4ee',
    raisedFill: '#5f584f',
    blue: '#8eaaeb',
    blueSoft: '#37425d',
    green: '#6ecfb8',
    greenSoft: '#34514a',
    amber: '#e8bd73',
    amberSoft: '#5d4c32',
    rose: '#e9959f',
    roseSoft: '#5c383c',
    violet: '#b6a5e9',
    violetSoft: '#463c62',
  },
}

/** For components that are light in both themes. */
export const colors = palettes.light

/**
 * `round` is larger than half the height of ordinary controls, which gives them fully rounded
 * ends.
 */
export const radii = {sm: 8, md: 12, lg: 16, xl: 22, round: 999} as const

export interface CardShadow {
  elevation: number
}

/** Cards have no shadow in the dark theme. */
export const cardShadow = (mode: ThemeMode): CardShadow => ({elevation: mode === 'dark' ? 0 : 3})

/**
 * Fixed at the light theme's elevation of 3; components that follow the theme take `shadow` from
 * useTheme.
 */
export const shadows = {card: cardShadow('light')}
