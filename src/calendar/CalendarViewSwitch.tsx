import {type LayoutRectangle, Pressable, StyleSheet, View} from 'react-native'
import Animated, {
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
} from 'react-native-reanimated'
import {useTabIndicator} from '@/ui/listTools/useTabIndicator'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {calendarScreenCopy} from './copy'
import type {CalendarViewMode} from './dates'

const VIEWS = ['day', 'week', 'month'] as const satisfies CalendarViewMode[]

const AnimatedText = Animated.createAnimatedComponent(Text)

interface CalendarViewSwitchProps {
  viewMode: CalendarViewMode
  onSelectView: (view: CalendarViewMode) => void
}

export function CalendarViewSwitch({viewMode, onSelectView}: CalendarViewSwitchProps) {
  const themed = useThemedStyles(switchStyles)
  const {tabProgress, indicatorStyle, measure} = useTabIndicator(VIEWS, viewMode)
  return (
    <View accessibilityRole="tablist" style={themed.strip}>
      <Animated.View style={[themed.indicator, indicatorStyle]} />
      {VIEWS.map((view, index) => (
        <CalendarViewTab
          key={view}
          value={view}
          label={calendarScreenCopy.views[view]}
          active={view === viewMode}
          index={index}
          tabProgress={tabProgress}
          onLayout={measure}
          onSelect={onSelectView}
        />
      ))}
    </View>
  )
}

interface CalendarViewTabProps {
  value: CalendarViewMode
  label: string
  active: boolean
  index: number
  /** The place of the indicator; it lies between two tabs on its way. */
  tabProgress: SharedValue<number>
  onLayout: (view: CalendarViewMode, layout: LayoutRectangle) => void
  onSelect: (view: CalendarViewMode) => void
}

function CalendarViewTab({
  value,
  label,
  active,
  index,
  tabProgress,
  onLayout,
  onSelect,
}: CalendarViewTabProps) {
  const {selectedInk, text} = useColors()
  const labelStyle = useAnimatedStyle(() => {
    const distance = Math.min(Math.abs(tabProgress.get() - index), 1)
    return {
      color: interpolateColor(distance, [0, 1], [selectedInk, text]),
      opacity: 1 - 0.22 * distance,
      transform: [{scale: 1.015 - 0.03 * distance}],
    }
  })
  return (
    <Pressable
      accessibilityRole="tab"
      aria-selected={active}
      hitSlop={{top: 4, bottom: 4}}
      onLayout={({nativeEvent}) => onLayout(value, nativeEvent.layout)}
      onPress={() => onSelect(value)}
      style={styles.tab}
    >
      <AnimatedText numberOfLines={1} style={[styles.label, labelStyle]}>
        {label}
      </AnimatedText>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  tab: {
    flex: 1,
    minWidth: 0,
    height: 34,
    zIndex: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  label: {fontSize: 14, fontWeight: '500'},
})

const switchStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: {
      height: 42,
      padding: 4,
      borderRadius: 21,
      flexDirection: 'row',
      gap: 4,
      backgroundColor: colors.cream,
    },
    indicator: {
      position: 'absolute',
      top: 4,
      left: 0,
      height: 34,
      borderRadius: 17,
      backgroundColor: colors.selectedFill,
    },
  })
