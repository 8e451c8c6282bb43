/*
 * Draws the rounded strip behind a set of tabs, with the moving indicator inside the scrolling
 * content so that both scroll together. The indicator is rendered before the tabs and therefore
 * lies behind them.
 */
import type {ComponentProps, ReactNode} from 'react'
import {ScrollView, type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import Animated from 'react-native-reanimated'
import type {ThemePalette} from '../theme/palettes'
import {useThemedStyles} from '../theme/ThemeProvider'

interface TabStripProps {
  children: ReactNode
  /** Position of the indicator, from `useTabIndicator`. */
  indicatorStyle: ComponentProps<typeof Animated.View>['style']
  /**
   * Applied after the strip's own style, so it can override height or background.
   */
  style?: StyleProp<ViewStyle>
}

/** Background of a row of tabs and their indicator. It scrolls horizontally if the text is large. */
export function TabStrip({children, indicatorStyle, style}: TabStripProps) {
  const themed = useThemedStyles(stripStyles)
  return (
    <View accessibilityRole="tablist" style={[themed.strip, style]}>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={themed.tabs}
      >
        <Animated.View style={[themed.indicator, indicatorStyle]} />
        {children}
      </ScrollView>
    </View>
  )
}

/**
 * The sizes depend on each other: 42 high minus 4 of padding on both sides leaves the indicator's
 * 34, and each radius is half its height. The indicator's `left` stays 0 because its animated
 * style supplies the whole horizontal offset.
 */
const stripStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: {height: 42, borderRadius: 21, overflow: 'hidden', backgroundColor: colors.cream},
    tabs: {flexGrow: 1, padding: 4, gap: 4},
    indicator: {
      position: 'absolute',
      top: 4,
      left: 0,
      height: 34,
      borderRadius: 17,
      backgroundColor: colors.ink,
    },
  })
