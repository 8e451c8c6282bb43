import Check from 'lucide-react-native/icons/check'
import ScanFace from 'lucide-react-native/icons/scan-face'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import X from 'lucide-react-native/icons/x'
import {StyleSheet, View} from 'react-native'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'
import type {BiometricSetupState} from '../types'

const iconStyles = (colors: ThemePalette) => ({
  success: {Glyph: Check, fill: colors.greenSoft, color: '#4A9D50', size: 34, stroke: 2},
  cancelled: {Glyph: X, fill: colors.roseSoft, color: '#E2553F', size: 32, stroke: 2},
  unavailable: {
    Glyph: TriangleAlert,
    fill: colors.border,
    color: colors.muted,
    size: 32,
    stroke: 1.9,
  },
  offer: {Glyph: ScanFace, fill: colors.amberSoft, color: '#E25F12', size: 34, stroke: 1.8},
})

interface BiometricIconProps {
  state: BiometricSetupState
  compact?: boolean
  /** Defaults to the theme's colors. */
  palette?: ThemePalette
}

export function BiometricIcon({state, compact = false, palette}: BiometricIconProps) {
  const themeColors = useColors()
  const {Glyph, fill, color, size, stroke} = iconStyles(palette ?? themeColors)[state]
  const width = compact ? 56 : 64
  return (
    <View
      style={[styles.badge, {width, height: width, borderRadius: width / 2, backgroundColor: fill}]}
    >
      <Glyph size={compact ? size - 4 : size} strokeWidth={stroke} color={color} />
    </View>
  )
}

const styles = StyleSheet.create({
  badge: {alignSelf: 'center', alignItems: 'center', justifyContent: 'center'},
})
