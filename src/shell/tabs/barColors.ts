/*
 * Defines the bar's colours for both theme modes. Shadows are built once, when the module loads,
 * for the platform it runs on.
 */
import {Platform, type ViewStyle} from 'react-native'
import type {ThemeMode} from '@/ui/theme/palettes'

interface BarColors {
  active: string
  inactive: string
  pill: string
  shell: string
  fab: string
  fabInk: string
  /**
   * Set only in the light theme. Style arrays skip undefined entries, so the bar can include it
   * without a check.
   */
  shellLift?: ViewStyle
  fabLift?: ViewStyle
}

/** Returns a shadow: `elevation` on Android, `boxShadow` in browsers. */
const createShadow = (shadowColor: string, elevation: number, boxShadow: string): ViewStyle =>
  Platform.OS === 'web' ? {boxShadow} : {shadowColor, elevation}

/**
 * Typed by `ThemeMode`, so a new mode fails to compile until it has colours here.
 */
export const TAB_BAR_COLORS: Record<ThemeMode, BarColors> = {
  light: {
    active: '#0a0a0a',
    inactive: '#a1a1aa',
    pill: '#F7F4EE',
    shell: '#FFFEFB',
    fab: '#0a0a0a',
    fabInk: '#ffffff',
    shellLift: createShadow('#111827', 24, '0 -10px 30px rgba(17,24,39,0.08)'),
    fabLift: createShadow('#0a0a0a', 16, '0 14px 34px rgba(10,10,10,0.24)'),
  },
  dark: {
    active: '#f6f4ee',
    inactive: '#8e8578',
    pill: '#433e38',
    shell: '#322f2a',
    fab: '#f0e6d6',
    fabInk: '#221f1c',
  },
}
