import type {LucideIcon} from 'lucide-react-native'
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import ExternalLink from 'lucide-react-native/icons/external-link'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {RadioIndicator} from './RadioIndicator'

/** Below this window width, wide controls wrap below the row's title. */
const WRAP_BELOW_WIDTH = 375

export interface SettingsRowProps {
  icon?: LucideIcon
  /** Element shown instead of `icon`. */
  iconNode?: ReactNode
  /** Shows the icon without its background. */
  bareIcon?: boolean
  title: string
  subtitle?: string
  value?: string
  /** Pressable control at the end of the row. */
  right?: ReactNode
  /** Shown at the end of the row instead of the value and the chevron. Not pressable itself. */
  mark?: ReactNode
  /** Set for an option of a radio group; shows a radio button. */
  selected?: boolean
  /** Title and subtitle may take any number of lines. */
  wrapTitle?: boolean
  onPress?: () => void
  hideDisclosure?: boolean
  danger?: boolean
  /** Opens a page outside the app. */
  external?: boolean
  disabled?: boolean
  testID?: string
}

export function SettingsRow(props: SettingsRowProps) {
  const {onPress, selected, disabled = false, right, testID} = props
  const styles = useThemedStyles(rowStyles)
  const content = <RowContent {...props} />
  const isOption = selected !== undefined
  const isLarge = useLargeText()
  const wraps = useWindowDimensions().width < WRAP_BELOW_WIDTH || isLarge
  const main = [styles.main, wraps && styles.wrappingMain, isLarge && styles.largeMain]
  return (
    <View style={[styles.row, wraps && styles.wrappingRow]}>
      {onPress ? (
        <Pressable
          testID={testID}
          accessibilityRole={isOption ? 'radio' : props.external ? 'link' : 'button'}
          aria-checked={selected}
          disabled={disabled}
          onPress={onPress}
          style={({pressed}) => [main, pressed && styles.pressed, disabled && styles.disabled]}
        >
          {content}
        </Pressable>
      ) : (
        <View testID={testID} style={[main, disabled && styles.disabled]}>
          {content}
        </View>
      )}
      {right != null && <View style={[styles.right, wraps && styles.wrappingRight]}>{right}</View>}
    </View>
  )
}

function RowContent({
  icon: Icon,
  iconNode,
  bareIcon = false,
  title,
  subtitle,
  value,
  right,
  mark,
  selected,
  wrapTitle = false,
  onPress,
  hideDisclosure = false,
  danger = false,
  external = false,
  disabled = false,
}: SettingsRowProps) {
  const styles = useThemedStyles(rowStyles)
  const colors = useColors()
  const {fontScale} = useWindowDimensions()
  const isLarge = useLargeText()
  // With large fonts the texts may take any number of lines.
  const lines = wrapTitle || fontScale > 1.1 ? undefined : 2
  const hasOwnEnd = right != null || mark != null || selected !== undefined
  const Disclosure = external ? ExternalLink : ChevronRight
  return (
    <>
      {(Icon || iconNode != null) && (
        <View style={[styles.icon, danger && styles.iconDanger, bareIcon && styles.iconBare]}>
          {Icon ? (
            <Icon size={20} strokeWidth={1.9} color={danger ? colors.rose : colors.muted} />
          ) : (
            iconNode
          )}
        </View>
      )}
      <View style={[styles.content, isLarge && styles.largeContent]}>
        <View style={styles.texts}>
          <Text
            numberOfLines={lines}
            android_hyphenationFrequency={lines ? 'none' : 'normal'}
            style={[styles.title, danger && styles.titleDanger, disabled && styles.titleDisabled]}
          >
            {title}
          </Text>
          {subtitle ? (
            <Text numberOfLines={lines} style={styles.subtitle}>
              {subtitle}
            </Text>
          ) : null}
        </View>
        {!hasOwnEnd && value ? (
          <Text numberOfLines={1} style={[styles.value, {maxWidth: 136 * fontScale}]}>
            {value}
          </Text>
        ) : null}
      </View>
      {mark}
      {selected !== undefined && <RadioIndicator selected={selected} />}
      {onPress && !hasOwnEnd && !hideDisclosure && (
        <Disclosure size={external ? 18 : 20} color={colors.faint} />
      )}
    </>
  )
}

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 56,
      flexDirection: 'row',
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: colors.border,
    },
    main: {
      flex: 1,
      minWidth: 0,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 14,
      paddingVertical: 10,
    },
    // A wide control wraps below the texts; otherwise their words would break.
    wrappingRow: {flexWrap: 'wrap', justifyContent: 'flex-end'},
    wrappingMain: {flexBasis: 140, gap: 8},
    largeMain: {flexBasis: 220, flexWrap: 'wrap', justifyContent: 'flex-end'},
    largeContent: {flexBasis: 118},
    wrappingRight: {maxWidth: '100%'},
    pressed: {opacity: 0.76},
    disabled: {opacity: 0.65},
    right: {maxWidth: '58%', justifyContent: 'center', paddingVertical: 10, paddingRight: 14},
    icon: {
      width: 34,
      height: 34,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 11,
      backgroundColor: colors.cream,
    },
    iconDanger: {backgroundColor: colors.roseSoft},
    iconBare: {borderRadius: 0, backgroundColor: 'transparent'},
    // A value that doesn't fit next to the title wraps below it; otherwise the title's words would
    // break.
    content: {
      flex: 1,
      minWidth: 0,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      columnGap: 12,
      rowGap: 2,
    },
    texts: {flexGrow: 1, maxWidth: '100%', gap: 2},
    title: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    titleDanger: {color: colors.rose},
    titleDisabled: {color: colors.faint},
    subtitle: {fontSize: 12, lineHeight: 16, color: colors.muted},
    value: {fontSize: 13, color: colors.muted},
  })
