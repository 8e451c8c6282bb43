import Check from 'lucide-react-native/icons/check'
import {useEffect, useRef, useState} from 'react'
import {type LayoutRectangle, Pressable, StyleSheet, View} from 'react-native'
import Animated, {
  Easing,
  interpolate,
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TASK_TABS, type TaskTab} from './constants'

const AnimatedText = Animated.createAnimatedComponent(Text)

/** Shares of the strip's width, so that each label has room. */
const WIDTHS: Readonly<Record<TaskTab, number>> = {
  all: 0.72,
  today: 1,
  upcoming: 1.45,
  completed: 0.44,
}

/** The first tab is made for a short word and count; "Todas" or thousands of tasks need more room. */
const widthOf = (tab: TaskTab, label: string, count: number) =>
  tab === 'all' ? Math.max(WIDTHS.all, 0.125 * `${label}${count}`.length) : WIDTHS[tab]

const SPRING = {damping: 17, mass: 0.78, stiffness: 285, overshootClamping: false}
const PUSH = {duration: 50, easing: Easing.bezier(0.22, 1, 0.36, 1)}
const RELEASE = {duration: 260, easing: Easing.bezier(0.16, 1, 0.3, 1)}

interface TasksTabsProps {
  counts: Readonly<Record<TaskTab, number>>
  currentTab: TaskTab
  onSelectTab: (tab: TaskTab) => void
}

/** A dark pill springs to the chosen tab and stretches a little on its way. */
export function TasksTabs({counts, currentTab, onSelectTab}: TasksTabsProps) {
  const themed = useThemedStyles(tabStyles)
  const {t} = useTranslation()
  const activeIndex = TASK_TABS.findIndex(({value}) => value === currentTab)
  const [layouts, setLayouts] = useState<Partial<Record<TaskTab, LayoutRectangle>>>({})
  const {tabProgress, indicatorStyle} = useIndicator(activeIndex, layouts, layouts[currentTab])

  const measure = (tab: TaskTab, next: LayoutRectangle) =>
    setLayouts(last => (hasMoved(last[tab], next) ? {...last, [tab]: next} : last))
  return (
    <View accessibilityRole="tablist" style={themed.strip}>
      <Animated.View style={[themed.indicator, indicatorStyle]} />
      {TASK_TABS.map(({value, labelKey}, index) => (
        <TasksHeaderTab
          key={value}
          value={value}
          label={t(labelKey)}
          count={counts[value]}
          index={index}
          active={index === activeIndex}
          tabProgress={tabProgress}
          onLayout={measure}
          onSelect={onSelectTab}
        />
      ))}
    </View>
  )
}

const hasMoved = (last: LayoutRectangle | undefined, next: LayoutRectangle) =>
  !last ||
  (['x', 'y', 'width', 'height'] as const).some(side => Math.abs(last[side] - next[side]) >= 0.5)

/** Runs again whenever a tab is measured anew, so `layouts` counts as a whole. */
function useIndicator(activeIndex: number, layouts: object, target: LayoutRectangle | undefined) {
  const previousIndex = useRef(activeIndex)
  const tabProgress = useSharedValue(activeIndex)
  const direction = useSharedValue(0)
  const impulse = useSharedValue(0)
  const x = useSharedValue(0)
  const width = useSharedValue(0)

  useEffect(() => {
    if (!target) return
    const way = Math.sign(activeIndex - previousIndex.current)
    previousIndex.current = activeIndex
    direction.set(way)
    impulse.set(0)
    impulse.set(withSequence(withTiming(1, PUSH), withTiming(0, RELEASE)))
    const pushed = {...SPRING, velocity: way * 5.2}
    tabProgress.set(withSpring(activeIndex, pushed))
    x.set(withSpring(target.x, pushed))
    width.set(withSpring(target.width, SPRING))
  }, [activeIndex, layouts, target, direction, impulse, tabProgress, x, width])

  const indicatorStyle = useAnimatedStyle(() => {
    const push = impulse.get()
    const way = direction.get()
    const tabWidth = width.get()
    const distance = Math.min(Math.abs(tabProgress.get() - activeIndex), 1)
    const stretch = push * Math.min(18, tabWidth * 0.18)
    return {
      width: tabWidth + stretch,
      opacity: tabWidth > 0 ? 1 : 0,
      transform: [
        {translateX: x.get() - (way < 0 ? stretch : 0) + push * way * 5},
        {scaleX: interpolate(distance, [0, 0.7, 1], [1, 1.035, 1.015])},
        {scaleY: 1 - 0.035 * push},
      ],
    }
  })
  return {tabProgress, indicatorStyle}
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
      style={[themed.tab, {flexGrow: widthOf(value, label, count)}]}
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
      backgroundColor: colors.ink,
    },
    tab: {
      flexBasis: 0,
      flexShrink: 1,
      minWidth: 0,
      height: 34,
      zIndex: 1,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 5,
    },
    label: {flexShrink: 1, fontSize: 13, fontWeight: '500'},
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
