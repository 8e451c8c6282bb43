/*
 * Holds the contract between the app and the native lens components. The registry starts empty and
 * both entries are optional, so wrappers must render nothing when theirs is undefined. The
 * availability constants read it once, when their modules load, so an entry added later wouldn't
 * change them.
 */
import type {ComponentType} from 'react'
import type {NativeSyntheticEvent, StyleProp, ViewStyle} from 'react-native'
import type {ThemeMode} from '../theme/palettes'

export interface LensAppearance {
  style: 'clear'
  tintGray: number
  tintAlpha: number
  shadowOpacity: number
  opticalStrength: number
}

type LensEvent = NativeSyntheticEvent<{key: string}>

export interface TabLensProps {
  style?: StyleProp<ViewStyle>
  items: readonly {key: string; label: string; column: number}[]
  selection: {column: number; revision: number}
  metrics: {width: number; height: number; radius: number; top: number}
  /**
   * Compared with 'light' only; any other string gets the darker appearance.
   */
  colorScheme: string
  onSelect: (event: LensEvent) => void
  onLongPress: (event: LensEvent) => void
}

export interface SegmentLayout {
  x: number
  y: number
  width: number
  height: number
}

export interface SegmentOption {
  key: string
  label: string
  testID?: string
}

export interface SegmentedLensProps {
  style?: StyleProp<ViewStyle>
  /**
   * Each option is merged with its measured frame, so a segment without a layout is left out.
   */
  items: readonly (SegmentOption & SegmentLayout)[]
  selectedKey: string
  /**
   * Receives the highlight's fill, not the color of the text on it.
   */
  inkColor: string
  colorScheme: ThemeMode
  onSelect: (event: LensEvent) => void
}

/** The glass highlights of platforms that have them. Android and the browser draw their own. */
export const nativeLenses: {
  tabs?: ComponentType<TabLensProps & {appearance: LensAppearance}>
  segments?: ComponentType<SegmentedLensProps>
} = {}
