import type {LucideIcon} from 'lucide-react-native'
import {
  type LayoutRectangle,
  Pressable,
  ScrollView,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import Animated, {
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
} from 'react-native-reanimated'
import {useTabIndicator} from '@/ui/small/useTabIndicator'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

const AnimatedText = Animated.createAnimatedComponent(Text)

export interface WorkspaceTabOption<Value extends string = string> {
  value: Value
  /** Also what a screen reader says where only the icon is seen. */
  label: string
  icon?: LucideIcon
  iconOnly?: boolean
}

interface AnimatedWorkspaceTabsProps<Value extends string> {
  value: Value
  options: readonly WorkspaceTabOption<Value>[]
  onChange: (value: Value) => void
  style?: StyleProp<ViewStyle>
}

/** Tabs whose dark pill springs to the chosen one. Large text takes more than the screen's width. */
export function AnimatedWorkspaceTabs<Value extends string>({
  value,
  options,
  onChange,
  style,
}: AnimatedWorkspaceTabsProps<Value>) {
  const themed = useThemedStyles(tabStyles)
  const {tabProgress, indicatorStyle, measure} = useTabIndicator(
    options.map(option => option.value),
    value,
  )
  return (
    <View accessibilityRole="tablist" style={[themed.track, style]}>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={themed.tabs}
      >
        <Animated.View style={[themed.pill, indicatorStyle]} />
        {options.map((option, index) => (
          <Tab
            key={option.value}
            option={option}
            index={index}
            active={option.value === value}
            tabProgress={tabProgress}
            onLayout={measure}
            onSelect={onChange}
          />
        ))}
      </ScrollView>
    </View>
  )
}

interface TabProps<Value extends string> {
  option: WorkspaceTabOption<Value>
  index: number
  active: boolean
  /** The place of the pill; it lies between two tabs on its way. */
  tabProgress: SharedValue<number>
  onLayout: (value: Value, layout: LayoutRectangle) => void
  onSelect: (value: Value) => void
}

function Tab<Value extends string>({
  option: {value, label, icon: Icon, iconOnly = false},
  index,
  active,
  tabProgress,
  onLayout,
  onSelect,
}: TabProps<Value>) {
  const themed = useThemedStyles(tabStyles)
  const {background, surface, text} = useColors()
  const presence = useAnimatedStyle(() => {
    const distance = Math.min(Math.abs(tabProgress.get() - index), 1)
    return {opacity: 1 - 0.22 * distance, transform: [{scale: 1.015 - 0.03 * distance}]}
  })
  const color = useAnimatedStyle(() => {
    const distance = Math.min(Math.abs(tabProgress.get() - index), 1)
    return {color: interpolateColor(distance, [0, 1], [background, text])}
  })
  const showsLabel = !Icon || !iconOnly
  const both = Icon && showsLabel
  return (
    <Pressable
      accessibilityRole="tab"
      accessibilityLabel={label}
      aria-selected={active}
      onLayout={({nativeEvent}) => onLayout(value, nativeEvent.layout)}
      onPress={() => onSelect(value)}
      style={[themed.tab, showsLabel ? themed.wideTab : themed.iconTab, both && themed.fullTab]}
    >
      {Icon && (
        <Animated.View style={presence}>
          <Icon size={showsLabel ? 16 : 18} strokeWidth={2.2} color={active ? surface : text} />
        </Animated.View>
      )}
      {showsLabel && (
        <AnimatedText
          numberOfLines={1}
          style={[themed.label, both && themed.smallLabel, presence, color]}
        >
          {label}
        </AnimatedText>
      )}
    </Pressable>
  )
}

const tabStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    track: {height: 42, borderRadius: 21, overflow: 'hidden', backgroundColor: colors.cream},
    tabs: {flexGrow: 1, padding: 4, gap: 4},
    pill: {
      position: 'absolute',
      top: 4,
      left: 0,
      height: 34,
      borderRadius: 17,
      backgroundColor: colors.ink,
    },
    tab: {
      height: 34,
      zIndex: 1,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 4,
    },
    wideTab: {flexGrow: 1, flexShrink: 0, paddingHorizontal: 6},
    // Four of these fit on a narrow phone in every language.
    fullTab: {paddingHorizontal: 3},
    iconTab: {width: 48},
    label: {fontSize: 13, fontWeight: '500'},
    smallLabel: {fontSize: 12},
  })
