import Check from 'lucide-react-native/icons/check'
import {type LayoutRectangle, Pressable, ScrollView, StyleSheet, View} from 'react-native'
import Animated, {
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
} from 'react-native-reanimated'
import {useTranslation} from '@/i18n/i18n'
import {useTabIndicator} from '@/ui/small/useTabIndicator'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TASK_TABS, type TaskTab} from './constants'

const TAB_NAMES = TASK_TABS.map(({value}) => value)

const AnimatedText = Animated.createAnimatedComponent(Text)

/** How they share the room that their labels leave. */
const SHARES: Readonly<Record<TaskTab, number>> = {
  all: 0.72,
  today: 1,
  upcoming: 1.45,
  completed: 0.44,
}

interface TasksTabsProps {
  counts: Readonly<Record<TaskTab, number>>
  currentTab: TaskTab
  onSelectTab: (tab: TaskTab) => void
}

/** A dark pill springs to the chosen tab and stretches a little on its way. */
export function TasksTabs({counts, currentTab, onSelectTab}: TasksTabsProps) {
  const themed = useThemedStyles(tabStyles)
  const {t} = useTranslation()
  const {tabProgress, indicatorStyle, measure} = useTabIndicator(TAB_NAMES, currentTab)
  return (
    <View accessibilityRole="tablist" style={themed.strip}>
      {/* Large text takes more than the screen's width. */}
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={themed.tabs}
      >
        <Animated.View style={[themed.indicator, indicatorStyle]} />
        {TASK_TABS.map(({value, labelKey}, index) => (
          <TasksHeaderTab
            key={value}
            value={value}
            label={t(labelKey)}
            count={counts[value]}
            index={index}
            active={value === currentTab}
            tabProgress={tabProgress}
            onLayout={measure}
            onSelect={onSelectTab}
          />
        ))}
      </ScrollView>
    </View>
  )
}

interface TasksHeaderTabProps {
  value: TaskTab
  label: string
  count: number
  index: number
  active: boolean
  /** The place of the pill; it lies between two tabs on its way. */
  tabProgress: SharedValue<number>
  onLayout: (tab: TaskTab, layout: LayoutRectangle) => void
  onSelect: (tab: TaskTab) => void
}

function TasksHeaderTab({
  value,
  label,
  count,
  index,
  active,
  tabProgress,
  onLayout,
  onSelect,
}: TasksHeaderTabProps) {
  const themed = useThemedStyles(tabStyles)
  const {background, text} = useColors()
  const labelStyle = useAnimatedStyle(() => {
    const distance = Math.min(Math.abs(tabProgress.get() - index), 1)
    return {
      color: interpolateColor(distance, [0, 1], [background, text]),
      opacity: 1 - 0.22 * distance,
      transform: [{scale: 0.985 + 0.03 * (1 - distance)}],
    }
  })
  return (
    <Pressable
      accessibilityRole="tab"
      accessibilityLabel={`${label}: ${count}`}
      aria-selected={active}
      onLayout={({nativeEvent}) => onLayout(value, nativeEvent.layout)}
      onPress={() => onSelect(value)}
      style={[themed.tab, {flexGrow: SHARES[value]}]}
    >
      {value === 'completed' ? (
        <View style={[themed.box, active && themed.activeBox]}>
          <Check size={13} strokeWidth={2.6} color={active ? background : text} />
        </View>
      ) : (
        <>
          <AnimatedText numberOfLines={1} style={[themed.label, labelStyle]}>
            {label}
          </AnimatedText>
          {count > 0 && (
            <View style={[themed.count, active && themed.activeCount]}>
              <Text style={[themed.countText, active && themed.activeCountText]}>{count}</Text>
            </View>
          )}
        </>
      )}
    </Pressable>
  )
}

const tabStyles = (colors: ThemePalette) =>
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
    tab: {
      flexShrink: 0,
      height: 34,
      paddingHorizontal: 6,
      zIndex: 1,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 5,
    },
    label: {fontSize: 13, fontWeight: '500'},
    box: {
      width: 19,
      height: 19,
      borderRadius: 6,
      borderWidth: 1.5,
      borderColor: colors.ink,
      alignItems: 'center',
      justifyContent: 'center',
    },
    activeBox: {backgroundColor: colors.ink},
    count: {
      minWidth: 16,
      height: 16,
      paddingHorizontal: 4,
      borderRadius: 8,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.creamStrong,
    },
    activeCount: {backgroundColor: 'rgba(255, 255, 255, 0.16)'},
    countText: {fontSize: 10, lineHeight: 12, fontWeight: '600', color: colors.muted},
    activeCountText: {color: colors.background},
  })
