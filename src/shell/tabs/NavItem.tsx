/*
 * Renders one tab as an icon above a label, with an optional badge on the icon. It keeps no
 * selection state: the parent decides what is active and handles presses, and this component turns
 * that into colours, font weight and accessibility state. Sizes come from the bar's layout, so the
 * cell follows when the layout changes.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {Text} from '@/ui/Text'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {formatBadgeCount} from '../formatBadgeCount'
import {TAB_BAR_COLORS} from './barColors'
import type {BarLayout} from './barLayout'
import type {TabItem} from './tabItems'
import {usePressScale} from '@/ui/usePressScale'

interface NavItemProps {
  icon: TabItem['icon']
  /**
   * Already translated. It is also the accessible name, so screen readers get the whole text even
   * where the visible label is shrunk or cut to one line.
   */
  label: string
  isActive: boolean
  /**
   * Undefined when the tab has no numeric badge.
   */
  badge?: number
  onPress: () => void
  onLongPress: () => void
  layout: BarLayout
  /** Factor for the label's font size. */
  labelScale: number
}

/** A tab in the tab bar. */
export function NavItem({
  icon,
  label,
  isActive,
  badge,
  onPress,
  onLongPress,
  layout,
  labelScale,
}: NavItemProps) {
  const colors = TAB_BAR_COLORS[useTheme().mode]
  const {pressHandlers, pressedStyle} = usePressScale(45, 85)
  // Shared by icon and label, so that both change together when the tab is selected.
  const color = isActive ? colors.active : colors.inactive
  return (
    <Animated.View style={[styles.cell, pressedStyle]}>
      <Pressable
        {...pressHandlers}
        role="tab"
        aria-label={label}
        aria-selected={isActive}
        onPress={onPress}
        onLongPress={onLongPress}
        style={[
          styles.button,
          {
            minHeight: layout.cellMinHeight,
            paddingVertical: layout.cellPadding,
            gap: layout.iconGap,
          },
        ]}
      >
        <TabIcon icon={icon} color={color} badge={badge} layout={layout} />
        <Text
          numberOfLines={1}
          // Scaled by `labelScale`: `maxFontSizeMultiplier` would limit the font size, but not the line
          // height.
          allowFontScaling={false}
          adjustsFontSizeToFit
          style={[
            styles.label,
            {
              fontSize: labelScale * layout.label.fontSize,
              lineHeight: labelScale * layout.label.lineHeight,
            },
            {color, fontWeight: isActive ? '500' : '400'},
          ]}
        >
          {label}
        </Text>
      </Pressable>
    </Animated.View>
  )
}

/**
 * Draws the icon in a box of fixed size, which keeps the labels aligned whatever the icon's shape.
 */
function TabIcon({
  icon: Icon,
  color,
  badge,
  layout,
}: Pick<NavItemProps, 'icon' | 'badge' | 'layout'> & {color: string}) {
  // A falsy result leaves out the whole badge, not only its text.
  const badgeText = formatBadgeCount(badge)
  return (
    <View style={styles.iconBox}>
      <Icon size={layout.icon} color={color} />
      {badgeText && (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{badgeText}</Text>
        </View>
      )}
    </View>
  )
}

/**
 * The badge is positioned absolutely and overhangs the icon box by 6 points above and 10 on the
 * right, so its appearance never moves the icon or label. `minWidth` keeps a single digit round,
 * and longer text widens it.
 */
const styles = StyleSheet.create({
  cell: {flex: 1},
  button: {
    // The longest label is slightly wider than its column on a narrow screen.
    marginHorizontal: -2,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
  },
  iconBox: {width: 28, height: 24, alignItems: 'center', justifyContent: 'center'},
  badge: {
    position: 'absolute',
    top: -6,
    right: -10,
    minWidth: 15,
    height: 15,
    paddingHorizontal: 3,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 999,
    backgroundColor: '#f59e0b',
  },
  badgeText: {fontSize: 8, lineHeight: 9, fontWeight: '600', color: '#ffffff'},
  label: {textAlign: 'center'},
})
