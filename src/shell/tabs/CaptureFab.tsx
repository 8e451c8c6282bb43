/*
 * Draws the tab bar's round button and passes its press to `onCapture`. Colors follow the theme's
 * mode and sizes come from the bar's layout, while the press handlers on the inner button drive
 * the scale of the animated view around it.
 */
import Plus from 'lucide-react-native/icons/plus'
import {Pressable, StyleSheet} from 'react-native'
import Animated from 'react-native-reanimated'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {TAB_BAR_COLORS} from './barColors'
import type {BarLayout} from './barLayout'
import {usePressScale} from '@/ui/usePressScale'

interface CaptureFabProps {
  accessibilityLabel: string
  onCapture: () => void
  layout: BarLayout
}

/** The round button in the middle of the tab bar, which opens quick create. */
export function CaptureFab({accessibilityLabel, onCapture, layout}: CaptureFabProps) {
  const colors = TAB_BAR_COLORS[useTheme().mode]
  const {pressHandlers, pressedStyle} = usePressScale(80, 120)
  // Half the side as radius makes a circle: 56 gives 28. The view and the button share this size,
  // so the pressable area fills the visible circle.
  const size = {width: layout.capture, height: layout.capture, borderRadius: layout.capture / 2}
  return (
    <Animated.View style={[size, colors.fabLift, {backgroundColor: colors.fab}, pressedStyle]}>
      <Pressable
        {...pressHandlers}
        testID="smart-capture-fab"
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        hitSlop={12}
        onPress={onCapture}
        style={[styles.button, size]}
      >
        <Plus size={layout.plus} color={colors.fabInk} strokeWidth={2.5} />
      </Pressable>
    </Animated.View>
  )
}

const styles = StyleSheet.create({button: {alignItems: 'center', justifyContent: 'center'}})
