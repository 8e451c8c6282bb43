import type {ReactNode} from 'react'
import type {AccessibilityRole, AccessibilityState, ViewStyle} from 'react-native'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'
import {FieldChip, type PickerControl} from './FieldChip'

interface ChipColors {
  /** Colour of the text, and of a task chip's border unless `borderColor` is set. */
  color?: string
  backgroundColor?: string
  borderColor?: string
}

interface ChipButtonProps extends ChipColors {
  /** The editor that shows the chip. Task and event chips look different. */
  editor: 'task' | 'event'
  icon?: ReactNode
  iconColor?: string
  label: string
  /** Defaults to `label`. */
  accessibilityLabel?: string
  accessibilityRole?: AccessibilityRole
  accessibilityState?: AccessibilityState
  accessibilityHint?: string
  /** Whether the chip's field has a value, which is then highlighted. */
  filled?: boolean
  maxWidth?: number
  disabled?: boolean
  onPress: (chip: PickerControl) => void
}

function getTaskChipLook(
  {color, backgroundColor, borderColor}: ChipColors,
  filled: boolean,
  colors: ThemePalette,
): ViewStyle {
  if (color || backgroundColor || borderColor)
    return {backgroundColor: backgroundColor ?? 'transparent', borderColor: borderColor ?? color}
  return filled
    ? {backgroundColor: colors.cream, borderColor: colors.creamStrong}
    : {backgroundColor: colors.surface}
}

const getEventChipLook = (
  {backgroundColor, borderColor}: ChipColors,
  filled: boolean,
  colors: ThemePalette,
): ViewStyle => ({
  backgroundColor: backgroundColor ?? (filled ? colors.cream : colors.surface),
  borderColor: borderColor ?? colors.border,
  ...(filled && {boxShadow: '0 1px 3px rgba(17, 24, 39, 0.1)'}),
})

export function ChipButton({
  editor,
  iconColor,
  filled = false,
  color,
  backgroundColor,
  borderColor,
  accessibilityState,
  ...rest
}: ChipButtonProps) {
  const colors = useColors()
  const isTask = editor === 'task'
  const getLook = isTask ? getTaskChipLook : getEventChipLook
  return (
    <FieldChip
      {...rest}
      iconColor={iconColor ?? (isTask ? colors.muted : colors.text)}
      labelColor={color ?? colors.text}
      look={getLook({color, backgroundColor, borderColor}, filled, colors)}
      aria-checked={accessibilityState?.checked}
    />
  )
}
