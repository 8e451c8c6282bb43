import GraduationCap from 'lucide-react-native/icons/graduation-cap'
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {getUserFacingMessage} from '@/auth/api/errors'
import {type OnboardingContextValue, useOnboarding} from '@/onboarding/OnboardingProvider'
import {ConfirmDialog} from '@/ui/ConfirmDialog'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {SectionCard} from '../controls/SectionCard'
import {SettingsActionButton} from '../controls/SettingsActionButton'
import {SettingsInfo} from '../controls/SettingsInfo'
import {settingsCopy} from '../copy'

interface OnboardingSettingsPanelProps {
  progress: OnboardingContextValue['progress']
  /** Closes the settings and shows the tutorial. */
  onOpenOnboarding?: () => void
}

/** Shows the tutorial's progress; the user can continue or restart it. */
export function OnboardingSettingsPanel({
  progress,
  onOpenOnboarding,
}: OnboardingSettingsPanelProps) {
  const styles = useThemedStyles(panelStyles)
  const {restartOnboarding} = useOnboarding()
  const {isBusy: isWorking, run} = useSingleFlight()
  const [isAsking, setAsking] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const {onboarding: copy, misc} = settingsCopy
  const {completed, percent, total} = progress

  async function restart() {
    setError(null)
    try {
      await restartOnboarding()
      setAsking(false)
      onOpenOnboarding?.()
    } catch (failure) {
      setAsking(false)
      setError(getUserFacingMessage(failure, copy.restartError))
    }
  }

  return (
    <SectionCard testID="onboarding-settings-panel" title={misc.firstSteps}>
      {total > 0 ? (
        <>
          <View style={styles.heading}>
            <Text style={styles.text}>{copy.progress(completed, total)}</Text>
            <Text style={styles.percent}>{percent}%</Text>
          </View>
          <View
            accessibilityRole="progressbar"
            accessibilityLabel={misc.tutorialProgress(percent)}
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={percent}
            style={styles.track}
          >
            <View style={[styles.bar, {width: `${percent}%`}]} />
          </View>
        </>
      ) : (
        <>
          <Text style={styles.title}>{copy.emptyTitle}</Text>
          <Text style={styles.text}>{copy.emptyDescription}</Text>
        </>
      )}
      {error !== null && <SettingsInfo tone="danger" text={error} />}
      <View style={styles.actions}>
        {total === 0 && (
          <SettingsActionButton
            label={copy.start}
            loading={isWorking}
            onPress={() => void run(restart)}
          />
        )}
        {total > 0 && completed < total && (
          <SettingsActionButton
            label={copy.continue}
            disabled={isWorking || !onOpenOnboarding}
            onPress={onOpenOnboarding}
          />
        )}
        {total > 0 && (
          <SettingsActionButton
            secondary
            label={copy.restart}
            disabled={isWorking}
            onPress={() => setAsking(true)}
          />
        )}
      </View>
      <OnboardingRestartDialog
        visible={isAsking}
        isLoading={isWorking}
        onCancel={() => setAsking(false)}
        onConfirm={() => void run(restart)}
      />
    </SectionCard>
  )
}

interface OnboardingRestartDialogProps {
  visible: boolean
  /** Disables the dialog while the tutorial restarts. */
  isLoading: boolean
  onCancel: () => void
  onConfirm: () => void
}

function OnboardingRestartDialog({isLoading, ...dialog}: OnboardingRestartDialogProps) {
  const {onboarding: copy} = settingsCopy
  return (
    <ConfirmDialog
      {...dialog}
      icon={GraduationCap}
      title={copy.restartTitle}
      text={copy.restartDescription}
      locked={isLoading}
      cancelLabel={copy.cancel}
      confirmLabel={copy.restartConfirm}
      spinner="icon"
    />
  )
}

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {flexDirection: 'row', justifyContent: 'space-between', gap: 12},
    title: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    text: {flexShrink: 1, fontSize: 14, lineHeight: 20, color: colors.muted},
    percent: {fontSize: 14, lineHeight: 20, fontWeight: '600', color: colors.amber},
    track: {height: 8, borderRadius: 4, overflow: 'hidden', backgroundColor: colors.cream},
    bar: {height: 8, borderRadius: 4, backgroundColor: colors.amber},
    actions: {gap: 8},
  })
