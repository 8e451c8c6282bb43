import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheet} from '../BottomSheet'
import {Button} from '../kit/Button'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useThemedStyles} from '../theme/ThemeProvider'
import {useLargeText} from '../useLargeText'

interface FilterSheetAction {
  label: string
  disabled?: boolean
  onPress: () => void
}

interface FilterSheetFrameProps {
  visible: boolean
  title: string
  reset: FilterSheetAction
  apply: FilterSheetAction
  /** Shows a second reset button next to the apply button. */
  resetBesideApply?: boolean
  onClose: () => void
  /** `FilterSection`s. */
  children: ReactNode
}

/** Layout of a tab's filter sheet. */
export const FilterSheetFrame = ({visible, title, onClose, ...body}: FilterSheetFrameProps) => (
  <BottomSheet visible={visible} onClose={onClose} title={title} snapPoints={['86%']}>
    <Body title={title} {...body} />
  </BottomSheet>
)

function Body({
  title,
  reset,
  apply,
  resetBesideApply = false,
  children,
}: Omit<FilterSheetFrameProps, 'visible' | 'onClose'>) {
  const styles = useThemedStyles(frameStyles)
  const {bottom} = useSafeAreaInsets()
  const buttonStyle = [styles.button, useLargeText() && styles.wideButton]
  return (
    <>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <FilterTextButton {...reset} />
      </View>
      <BottomSheetScrollView
        showsVerticalScrollIndicator={false}
        style={styles.scroll}
        contentContainerStyle={styles.body}
      >
        {children}
      </BottomSheetScrollView>
      <View style={[styles.footer, {paddingBottom: Math.max(bottom, 12)}]}>
        {resetBesideApply && (
          <Button
            {...reset}
            tone="soft"
            disabledOpacity={0.4}
            labelStyle={styles.buttonLabel}
            style={[buttonStyle, styles.reset]}
          />
        )}
        <Button {...apply} labelStyle={styles.buttonLabel} style={buttonStyle} />
      </View>
    </>
  )
}

export function FilterTextButton({label, disabled, onPress}: FilterSheetAction) {
  const styles = useThemedStyles(frameStyles)
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      hitSlop={12}
      onPress={onPress}
      style={disabled && styles.disabled}
    >
      <Text style={styles.textButton}>{label}</Text>
    </Pressable>
  )
}

interface FilterSectionProps {
  label: string
  role?: 'group' | 'radiogroup'
  /** Rendered at the end of the heading. */
  action?: ReactNode
  children: ReactNode
}

export function FilterSection({label, role = 'group', action, children}: FilterSectionProps) {
  const styles = useThemedStyles(frameStyles)
  return (
    <View role={role} aria-label={label}>
      <View style={styles.heading}>
        <Text style={styles.sectionLabel}>{label}</Text>
        {action}
      </View>
      {children}
    </View>
  )
}

const frameStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      paddingHorizontal: 20,
      paddingBottom: 10,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
    },
    title: {fontSize: 20, fontWeight: '600', color: colors.ink},
    textButton: {fontSize: 14, fontWeight: '500', color: colors.amber},
    scroll: {flex: 1},
    body: {paddingHorizontal: 12, paddingTop: 8, paddingBottom: 16, gap: 18},
    heading: {
      paddingHorizontal: 8,
      paddingBottom: 8,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'space-between',
      columnGap: 12,
    },
    sectionLabel: {fontSize: 12, fontWeight: '600', color: colors.muted},
    footer: {
      paddingHorizontal: 16,
      paddingTop: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      flexDirection: 'row',
      flexWrap: 'wrap',
      gap: 10,
    },
    button: {flexGrow: 1, flexShrink: 1, flexBasis: 0, minHeight: 48, borderRadius: 16},
    // With large text, half of the row is too narrow for a long word.
    wideButton: {flexBasis: 'auto'},
    reset: {borderWidth: 0},
    buttonLabel: {fontSize: 15},
    disabled: {opacity: 0.4},
  })
