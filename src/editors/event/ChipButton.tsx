import type {ReactNode} from 'react'
import type {AccessibilityRole, AccessibilityState} from 'react-native'
import {useColors} from '@/ui/theme/ThemeProvider'
import {FieldChip, type PickerControl} from '../FieldChip'

interface ChipButtonProps {
  icon?: ReactNode
  /** The theme's text tone when left out. */
  iconColor?: string
  label: string
  /** The field holds a value. */
  filled?: boolean
  color?: string
  backgroundColor?: string
  borderColor?: string
  maxWidth?: number
  accessibilityRole?: AccessibilityRole
  accessibilityState?: AccessibilityState
  accessibilityLabel?: string
  accessibilityHint?: string
  disabled?: boolean
  onPress: (chip: PickerControl) => void
}

export function ChipButton({
  iconColor,
  label,
  filled = false,
  color,
  backgroundColor,
  borderColor,
  accessibilityRole = 'button',
  accessibilityState,
  accessibilityLabel = label,
  disabled = false,
  ...rest
}: ChipButtonProps) {
  const colors = useColors()
  return (
    <FieldChip
      {...rest}
      label={label}
      iconColor={iconColor ?? colors.text}
      labelColor={color ?? colors.text}
      look={{
        backgroundColor: backgroundColor ?? (filled ? colors.cream : colors.surface),
        borderColor: borderColor ?? colors.border,
        ...(filled && {boxShadow: '0 1px 3px rgba(17, 24, 39, 0.1)'}),
      }}
      accessibilityRole={accessibilityRole}
      aria-selected={accessibilityState?.selected}
      aria-checked={accessibilityState?.checked}
      aria-expanded={accessibilityState?.expanded}
      aria-busy={accessibilityState?.busy}
      accessibilityLabel={accessibilityLabel}
      disabled={disabled}
    />
  )
}
