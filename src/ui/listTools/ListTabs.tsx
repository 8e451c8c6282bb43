import type {ReactNode} from 'react'
import {type LayoutRectangle, Pressable, StyleSheet, View} from 'react-native'
import type {SharedValue} from 'react-native-reanimated'
import {TabLabel} from './TabLabel'
import {TabStrip} from './TabStrip'
import {useTabIndicator} from './useTabIndicator'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'

interface ListTab<Value extends string> {
  value: Value
  label: string
  /** Replaces the label for screen readers. */
  accessibilityLabel?: string
  count?: number
  /** Share of the remaining width (flexGrow). */
  share: number
  testID?: string
  /** Replaces label and count. `color` is the color that a label would have. */
  icon?: (tab: {active: boolean; color: string}) => ReactNode
}

interface ListTabsProps<Value extends string> {
  tabs: readonly ListTab<Value>[]
  currentTab: Value
  onSelectTab: (tab: Value) => void
  /** Color of the labels of inactive tabs. */
  inactiveTone?: 'text' | 'muted'
  labelFontSize?: number
  /** Sets the widths by `share` alone, whatever the length of the labels. */
  evenly?: boolean
  /** Skips the indicator's animation when the tabs first appear. */
  skipsFirstAnimation?: boolean
}

/** Tabs above a list, with an indicator that moves to the active tab. */
export function ListTabs<Value extends string>({
  tabs,
  currentTab,
  onSelectTab,
  inactiveTone = 'text',
  labelFontSize,
  evenly = false,
  skipsFirstAnimation,
}: ListTabsProps<Value>) {
  const values = tabs.map(({value}) => value)
  const {tabProgress, indicatorStyle, measure} = useTabIndicator(
    values,
    currentTab,
    skipsFirstAnimation,
  )
  return (
    <TabStrip indicatorStyle={indicatorStyle}>
      {tabs.map((tab, index) => (
        <Tab
          key={tab.value}
          tab={tab}
          index={index}
          active={tab.value === currentTab}
          tabProgress={tabProgress}
          inactiveTone={inactiveTone}
          labelFontSize={labelFontSize}
          evenly={evenly}
          onLayout={measure}
          onSelect={onSelectTab}
        />
      ))}
    </TabStrip>
  )
}

interface TabProps<Value extends string> extends Pick<
  ListTabsProps<Value>,
  'inactiveTone' | 'labelFontSize' | 'evenly'
> {
  tab: ListTab<Value>
  index: number
  active: boolean
  /** Position of the indicator as a tab index, fractional during its animation. */
  tabProgress: SharedValue<number>
  onLayout: (tab: Value, layout: LayoutRectangle) => void
  onSelect: (tab: Value) => void
}

function Tab<Value extends string>({
  tab: {value, label, accessibilityLabel, count, share, testID, icon},
  index,
  active,
  tabProgress,
  inactiveTone = 'text',
  labelFontSize,
  evenly,
  onLayout,
  onSelect,
}: TabProps<Value>) {
  const themed = useThemedStyles(tabStyles)
  const colors = useColors()
  const {background} = colors
  const inactiveColor = colors[inactiveTone]
  return (
    <Pressable
      accessibilityRole="tab"
      accessibilityLabel={
        accessibilityLabel ?? (count === undefined ? label : `${label}: ${count}`)
      }
      testID={testID}
      aria-selected={active}
      onLayout={({nativeEvent}) => onLayout(value, nativeEvent.layout)}
      onPress={() => onSelect(value)}
      style={[themed.tab, {flexGrow: share}, evenly && {flexBasis: 0}]}
    >
      {icon ? (
        icon({active, color: active ? background : inactiveColor})
      ) : (
        <>
          <TabLabel
            tabProgress={tabProgress}
            index={index}
            colors={[background, inactiveColor]}
            style={[themed.label, labelFontSize !== undefined && {fontSize: labelFontSize}]}
          >
            {label}
          </TabLabel>
          {count !== undefined && count > 0 && (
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
    tab: {
      flexShrink: 0,
      height: 34,
      borderRadius: 17,
      paddingHorizontal: 6,
      zIndex: 1,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 5,
    },
    label: {fontSize: 13, fontWeight: '500'},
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
