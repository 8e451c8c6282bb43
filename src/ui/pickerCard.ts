import {type DimensionValue, Platform, type ViewStyle} from 'react-native'
import type {ThemePalette} from './theme/palettes'

export const PICKER_CARD_WIDTH = 280
/** Maximum font scale for texts that share a line of the card. */
export const PICKER_MAX_FONT_SCALE = 1.3

/** Style of all cards that open beside a control. */
export const pickerCard = (colors: ThemePalette): ViewStyle => ({
  width: PICKER_CARD_WIDTH,
  padding: 10,
  borderRadius: 22,
  borderWidth: 1,
  borderColor: colors.border,
  backgroundColor: colors.surface,
  ...Platform.select<ViewStyle>({
    web: {
      // When the user zooms the browser page, its width may be smaller than the card's.
      maxWidth: 'calc(100vw - 16px)' as DimensionValue,
      boxShadow: '0 2px 8px rgba(17, 24, 39, 0.16)',
    },
    default: {elevation: 8, shadowColor: '#111827'},
  }),
})
