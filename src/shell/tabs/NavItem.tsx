import {Pressable, StyleSheet, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {Text} from '@/ui/Text'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {countBadge} from '../countBadge'
import {TAB_BAR_COLORS} from './barColors'
import type {BarLayout} from './barLayout'
import type {TabItem} from './tabItems'
import {usePressScale} from '@/ui/usePressScale'

interface NavItemProps {
  icon: TabItem['icon']
  label: string
  isActive: boolean
  badge?: number
  onPress: () => void
  onLongPress: () => void
  layout: BarLayout
  /** How many times as large as usual the name's are. */
  letters: number
}

/** One tab of the bar. */
export function NavItem({
  icon: Icon,
  label,
  isActive,
  badge,
  onPress,
  onLongPress,
  layout,
  letters,
}: NavItemProps) {
  const colors = TAB_BAR_COLORS[useTheme().mode]
  const {pressHandlers, pressedStyle} = usePressScale(45, 85)
  const color = isActive ? colors.active : colors.inactive
  const badgeText = countBadge(badge)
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
        <View style={styles.iconBox}>
          <Icon size={layout.icon} color={color} />
          {badgeText && (
            <View style={styles.badge}>
              <Text style={styles.badgeText}>{badgeText}</Text>
            </View>
          )}
        </View>
        <Text
          numberOfLines={1}
          // A limit to their growth would hold for the letters, not for their line.
          allowFontScaling={false}
          adjustsFontSizeToFit
          style={[
            styles.label,
            {
              fontSize: letters * layout.label.fontSize,
              lineHeight: letters * layout.label.lineHeight,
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

const styles = StyleSheet.create({
  cell: {flex: 1},
  button: {
    // The longest name needs a little more than its column of a narrow screen.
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
