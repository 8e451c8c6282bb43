import Undo from 'lucide-react-native/icons/undo-2'
import {StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {useColors} from '@/ui/theme/ThemeProvider'
import {AiSheetCard} from '../aiSheet/AiSheetCard'
import {todayCopy} from '../copy'

interface PlanErrorStateProps {
  error: string | null
  onConfigure: () => void
  onRetry: () => void
}

export function PlanErrorState({error, onConfigure, onRetry}: PlanErrorStateProps) {
  const {planSheet, errors} = todayCopy
  return (
    <AiSheetCard tone="rose" title={error || errors.checkConnection} text={planSheet.errorHint}>
      <View style={styles.buttons}>
        <PrimaryButton
          variant="soft"
          label={planSheet.configure}
          onPress={onConfigure}
          style={styles.button}
        />
        <PrimaryButton label={planSheet.retry} onPress={onRetry} style={styles.button} />
      </View>
    </AiSheetCard>
  )
}

interface PlanOutdatedStateProps {
  error: string | null
  onRebuild: () => void
}

/** Shown when the day plan's draft was made for a past day. */
export function PlanOutdatedState({error, onRebuild}: PlanOutdatedStateProps) {
  const colors = useColors()
  const {planSheet} = todayCopy
  return (
    <AiSheetCard
      tone="rose"
      picture={<Undo size={26} color={colors.rose} />}
      title={planSheet.staleTitle}
      text={error || planSheet.staleText}
    >
      <PrimaryButton label={planSheet.rebuild} onPress={onRebuild} style={styles.wide} />
    </AiSheetCard>
  )
}

const styles = StyleSheet.create({
  buttons: {alignSelf: 'stretch', flexDirection: 'row', gap: 10},
  button: {flex: 1},
  wide: {alignSelf: 'stretch'},
})
