import type {ReactNode} from 'react'
import {useColors} from '@/ui/theme/ThemeProvider'
import {FieldChip, type PickerControl} from '../FieldChip'

interface ChipButtonProps {
  icon?: ReactNode
  /** The theme's muted tone when left out. */
  iconColor?: string
  label: string
  /** The label when left out. */
  accessibilityLabel?: string
  /** The field holds a value. */
  filled?: boolean
  /** Any of these three takes the place of the plain look. */
  color?: string
  backgroundColor?: string
  borderColor?: string
  maxWidth?: number
  disabled?: boolean
  onPress: (chip: PickerControl) => void
}

export function ChipButton({
  icon,
  iconColor,
  label,
  accessibilityLabel = label,
  filled = false,
  color,
  backgroundColor,
  borderColor,
  ...rest
}: ChipButtonProps) {
  const colors = useColors()
  const look =
    color || backgroundColor || borderColor
      ? {backgroundColor: backgroundColor ?? 'transparent', borderColor: borderColor ?? color}
      : filled
        ? {backgroundColor: colors.cream, borderColor: colors.creamStrong}
        : {backgroundColor: colors.surface}
  return (
    <FieldChip
      {...rest}
      icon={icon}
      iconColor={iconColor ?? colors.muted}
      label={label}
      labelColor={color ?? colors.text}
      accessibilityLabel={accessibilityLabel}
      look={look}
    />
  )
}
