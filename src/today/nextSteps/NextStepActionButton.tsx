import type {LucideIcon} from 'lucide-react-native'
import {Button} from '@/ui/kit/Button'
import {useColors} from '@/ui/theme/ThemeProvider'
import {todayAiCopy} from '../aiCopy'

interface NextStepActionButtonProps {
  label: string
  icon?: LucideIcon
  primary?: boolean
  disabled?: boolean
  loading?: boolean
  onPress: () => void
}

/** Shows "Adding…" while loading. */
export function NextStepActionButton({
  label,
  primary = false,
  disabled = false,
  loading = false,
  ...rest
}: NextStepActionButtonProps) {
  const {ink} = useColors()
  return (
    <Button
      {...rest}
      tone={primary ? 'filled' : 'outline'}
      label={loading ? todayAiCopy.nextSteps.adding : label}
      iconSize={16}
      loading={loading}
      disabled={disabled || loading}
      disabledOpacity={0.6}
      style={primary && {borderWidth: 1, borderColor: ink}}
    />
  )
}
