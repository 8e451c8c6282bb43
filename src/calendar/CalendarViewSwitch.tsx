import {type LayoutRectangle, Pressable, StyleSheet, View} from 'react-native'
import Animated, {type SharedValue} from 'react-native-reanimated'
import type {CalendarViewMode} from '@/data/calendar/dates'
import {TabLabel} from '@/ui/listTools/TabLabel'
import {useTabIndicator} from '@/ui/listTools/useTabIndicator'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {calendarScreenCopy} from './copy'

const VIEWS = ['day', 'week', 'month'] as const satisfies CalendarViewMode[]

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
  /** Index of the tab under the indicator; fractional while the indicator moves. */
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
  return (
    <Pressable
      accessibilityRole="tab"
      aria-selected={active}
      hitSlop={{top: 4, bottom: 4}}
      onLayout={({nativeEvent}) => onLayout(value, nativeEvent.layout)}
      onPress={() => onSelect(value)}
      style={styles.tab}
    >
      <TabLabel
        tabProgress={tabProgress}
        index={index}
        colors={[selectedInk, text]}
        style={styles.label}
      >
        {label}
      </TabLabel>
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
