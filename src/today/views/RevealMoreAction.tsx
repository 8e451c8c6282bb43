import ChevronDown from 'lucide-react-native/icons/chevron-down'
import ChevronUp from 'lucide-react-native/icons/chevron-up'
import {StyleSheet, View} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {radii} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'

interface RevealMoreActionProps {
  label: string
  direction?: 'up' | 'down'
  /** Less vertical padding. */
  compact?: boolean
  tone?: 'default' | 'danger'
  onPress: () => void
}

/** Button that expands a collapsed part of the list. */
export function RevealMoreAction({
  label,
  direction = 'down',
  compact = false,
  tone = 'default',
  onPress,
}: RevealMoreActionProps) {
  const {muted, rose, roseSoft, surface} = useColors()
  const isDanger = tone === 'danger'
  const ink = isDanger ? rose : muted
  const Chevron = direction === 'up' ? ChevronUp : ChevronDown
  return (
    <View style={[styles.row, compact && styles.compactRow]}>
      <Button
        tone="outline"
        label={label}
        ink={ink}
        hitSlop={6}
        onPress={onPress}
        style={[
          styles.button,
          {backgroundColor: surface},
          isDanger && {borderColor: roseSoft, backgroundColor: roseSoft},
        ]}
        labelStyle={styles.label}
      >
        <Chevron size={14} color={ink} />
      </Button>
    </View>
  )
}

const styles = StyleSheet.create({
  row: {paddingTop: 2, paddingBottom: 14, alignItems: 'center'},
  compactRow: {paddingTop: 0, paddingBottom: 10},
  button: {minHeight: 32, paddingHorizontal: 14, borderRadius: radii.round, gap: 5},
  label: {fontSize: 12},
})
