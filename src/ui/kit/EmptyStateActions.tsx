/*
 * Stacks one full-width primary button above an optional row of outlined secondary buttons. The
 * caller supplies labels, icons and handlers, while size, tone and colors are fixed here.
 */
import type {LucideIcon} from 'lucide-react-native'
import {StyleSheet, View} from 'react-native'
import {Button} from './Button'
import type {IoniconName} from './Ionicon'
import {PrimaryButton} from './PrimaryButton'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'

export interface EmptyStateAction {
  /** Also the React key, so it must be unique. */
  label: string
  icon?: IoniconName
  onPress: () => void
}

/**
 * The icon is omitted and declared again because an extending interface can't widen an inherited
 * property, and these buttons also take Lucide components.
 */
interface SecondaryAction extends Omit<EmptyStateAction, 'icon'> {
  icon?: IoniconName | LucideIcon
  disabled?: boolean
}

interface EmptyStateActionsProps {
  primary: EmptyStateAction
  secondary?: readonly SecondaryAction[]
}

/** Buttons below the text of an empty list. */
export function EmptyStateActions({primary, secondary = []}: EmptyStateActionsProps) {
  const styles = useThemedStyles(emptyActionStyles)
  const colors = useColors()
  // Each spread comes before the fixed props, so an action can't replace the look set here.
  // Without secondary actions the row is left out entirely, since even an empty one would add the
  // column's gap of 9.
  return (
    <View style={styles.column}>
      <PrimaryButton small {...primary} style={styles.fullWidth} />
      {secondary.length > 0 && (
        <View style={styles.row}>
          {secondary.map(action => (
            <Button
              key={action.label}
              {...action}
              tone="outline"
              ink={colors.amber}
              iconSize={16}
              disabledOpacity={0.42}
              labelStyle={styles.label}
              style={styles.secondary}
            />
          ))}
        </View>
      )}
    </View>
  )
}

/**
 * In a row, flex 1 with a minimum width of 0 gives the buttons equal shares and lets them become
 * narrower than their labels.
 */
const emptyActionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    column: {width: '100%', maxWidth: 420, gap: 9},
    fullWidth: {width: '100%'},
    row: {flexDirection: 'row', gap: 9},
    secondary: {
      flex: 1,
      minWidth: 0,
      minHeight: 42,
      paddingHorizontal: 10,
      gap: 6,
      backgroundColor: colors.surface,
    },
    label: {fontSize: 13, color: colors.text},
  })
