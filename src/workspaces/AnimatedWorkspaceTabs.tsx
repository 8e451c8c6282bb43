import type {LucideIcon} from 'lucide-react-native'
import {
  type LayoutRectangle,
  Pressable,
  type StyleProp,
  StyleSheet,
  type ViewStyle,
} from 'react-native'
import Animated, {type SharedValue} from 'react-native-reanimated'
import {TabLabel, useTabPresence} from '@/ui/listTools/TabLabel'
import {TabStrip} from '@/ui/listTools/TabStrip'
import {useTabIndicator} from '@/ui/listTools/useTabIndicator'
import {useColors} from '@/ui/theme/ThemeProvider'

export interface WorkspaceTabOption<Value extends string = string> {
  value: Value
  /** Also the accessible name when only the icon is visible. */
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

/** Tabs with an animated highlight on the selected one. */
export function AnimatedWorkspaceTabs<Value extends string>({
  value,
  options,
  onChange,
  style,
}: AnimatedWorkspaceTabsProps<Value>) {
  const {tabProgress, indicatorStyle, measure} = useTabIndicator(
    options.map(option => option.value),
    value,
  )
  return (
    <TabStrip indicatorStyle={indicatorStyle} style={style}>
      {options.map((option, index) => (
        <AnimatedWorkspaceTab
          key={option.value}
          option={option}
          index={index}
          active={option.value === value}
          tabProgress={tabProgress}
          onLayout={measure}
          onSelect={onChange}
        />
      ))}
    </TabStrip>
  )
}

interface AnimatedWorkspaceTabProps<Value extends string> {
  option: WorkspaceTabOption<Value>
  index: number
  active: boolean
  /** Position of the highlight as a tab index; fractional while it moves. */
  tabProgress: SharedValue<number>
  onLayout: (value: Value, layout: LayoutRectangle) => void
  onSelect: (value: Value) => void
}

function AnimatedWorkspaceTab<Value extends string>({
  option: {value, label, icon: Icon, iconOnly = false},
  index,
  active,
  tabProgress,
  onLayout,
  onSelect,
}: AnimatedWorkspaceTabProps<Value>) {
  const {background, surface, text} = useColors()
  const presence = useTabPresence({tabProgress, index})
  const showsLabel = !Icon || !iconOnly
  const hasIconAndLabel = Icon && showsLabel
  return (
    <Pressable
      accessibilityRole="tab"
      accessibilityLabel={label}
      aria-selected={active}
      onLayout={({nativeEvent}) => onLayout(value, nativeEvent.layout)}
      onPress={() => onSelect(value)}
      style={[
        styles.tab,
        showsLabel ? styles.wideTab : styles.iconTab,
        hasIconAndLabel && styles.fullTab,
      ]}
    >
      {Icon && (
        <Animated.View style={presence}>
          <Icon size={showsLabel ? 16 : 18} strokeWidth={2.2} color={active ? surface : text} />
        </Animated.View>
      )}
      {showsLabel && (
        <TabLabel
          tabProgress={tabProgress}
          index={index}
          colors={[background, text]}
          style={[styles.label, hasIconAndLabel && styles.smallLabel]}
        >
          {label}
        </TabLabel>
      )}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  tab: {
    height: 34,
    borderRadius: 17,
    zIndex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
  },
  wideTab: {flexGrow: 1, flexShrink: 0, paddingHorizontal: 6},
  // Small padding, so that four tabs with icons fit on a narrow phone in every language.
  fullTab: {paddingHorizontal: 3},
  iconTab: {width: 48},
  label: {fontSize: 13, fontWeight: '500'},
  smallLabel: {fontSize: 12},
})
