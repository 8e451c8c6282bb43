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

/** On a narrower phone two choices side by side leave a title no room for its words. */
const ROOMY_WIDTH = 375

export interface SettingsRowProps {
  icon?: LucideIcon
  /** A ready element in the icon's place. */
  iconNode?: ReactNode
  /** The icon stands without its box. */
  bareIcon?: boolean
  title: string
  subtitle?: string
  value?: string
  /** A control at the end of the row; it takes its own presses. */
  right?: ReactNode
  /** What the row shows at its end in place of value and disclosure: pressing it presses the row. */
  mark?: ReactNode
  /** Makes the row an option of a choice, with the mark of one. */
  selected?: boolean
  /** Title and subtitle take the lines that they need. */
  wrapTitle?: boolean
  onPress?: () => void
  hideDisclosure?: boolean
  danger?: boolean
  /** Pressing it leaves the app. */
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
  const wraps = useWindowDimensions().width < ROOMY_WIDTH || isLarge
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
  // Large letters take the lines that they need.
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
    // A wide control goes below the texts, which would else break inside their words.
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
    // A value that doesn't fit beside the title goes below it, or the title would break inside its words.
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
