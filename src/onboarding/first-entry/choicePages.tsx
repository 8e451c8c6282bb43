/*
 * Defines the first-entry pages, which turn the flow and the result of `useFirstEntryChoices` into
 * texts and buttons. An answer goes to a method of `choices`, which also supplies the errors and
 * busy flags. Completed notification, biometrics and PIN steps show a single continue button
 * instead, which calls `goToPage` and saves nothing. The open PIN step replaces the usual layout
 * with a form of its own.
 */
import type {LucideIcon} from 'lucide-react-native'
import BellRing from 'lucide-react-native/icons/bell-ring'
import GraduationCap from 'lucide-react-native/icons/graduation-cap'
import LockKeyhole from 'lucide-react-native/icons/lock-keyhole'
import ScanFace from 'lucide-react-native/icons/scan-face'
import {useAuth} from '@/auth/AuthProvider'
import {aiConsentCopyFor} from '@/auth/consent/aiConsentCopy'
import {AiConsentDisclosure} from '@/auth/consent/AiConsentDisclosure'
import {useAiConsent} from '@/auth/consent/context'
import {biometricName} from '@/auth/lock/biometricName'
import {pinCopy} from '@/auth/pin/pinCopy'
import {PinSetupForm} from '@/auth/pin/PinSetupForm'
import {i18n} from '@/i18n/i18n'
import {AIIcon} from '@/ui/marks/AIIcon'
import {useColors} from '@/ui/theme/ThemeProvider'
import {firstEntryCopy} from './copy'
import {FirstEntryPage, PageScroll} from './FirstEntryPage'
import type {FirstEntryFlow} from './flow'
import {PAGE} from './pages'
import type {useFirstEntryChoices} from './useFirstEntryChoices'
import type {GoToPage} from './usePager'

interface PageProps {
  compact: boolean
  flow: FirstEntryFlow
  /**
   * Derived from the hook, so a change to its result is type-checked in the pages.
   */
  choices: ReturnType<typeof useFirstEntryChoices>
  /**
   * Called here only by completed steps. Open steps leave the move to `choices`, which got the
   * same function from the pager.
   */
  goToPage: GoToPage
  /**
   * Only `PinPage` reads this. It is undefined for the AI page shown without the track.
   */
  isCurrent?: boolean
}

/**
 * Takes 10 off the size on compact pages, for example 54 becomes 44.
 */
function PageIcon({icon: Icon, size, compact}: {icon: LucideIcon; size: number; compact: boolean}) {
  const {amber} = useColors()
  return <Icon size={compact ? size - 10 : size} strokeWidth={1.6} color={amber} />
}

/**
 * Both buttons share one flag, so while either answer is being saved, both are loading. The
 * language is read without a subscription; the pager's `useTranslation` causes the rerender after
 * a change.
 */
export function AiPage({compact, choices}: PageProps) {
  const {isAiConsentSaving: loading} = useAiConsent()
  const copy = aiConsentCopyFor(i18n.language)
  return (
    <FirstEntryPage
      compact={compact}
      icon={<AIIcon size={compact ? 36 : 64} />}
      title={copy.title}
      text={copy.onboardingBody}
      hint={copy.basicFeatures}
      error={choices.aiError}
      primary={{label: copy.enable, loading, onPress: () => void choices.decideAi(true)}}
      secondary={{label: copy.without, loading, onPress: () => void choices.decideAi(false)}}
    >
      <AiConsentDisclosure copy={copy} compact={compact} />
    </FirstEntryPage>
  )
}

/** Text and button of a completed step, which can be viewed but not answered again. */
const doneStep = (onContinue: () => void) => ({
  text: firstEntryCopy.stepDone,
  primary: {label: firstEntryCopy.continue, onPress: onContinue},
})

/**
 * The spread supplies `text` and `primary` in both cases, but `secondary` only while the step is
 * open, so a completed step has one button. An error is shown in either case.
 */
export function NotificationsPage({compact, choices, flow, goToPage}: PageProps) {
  const loading = choices.isBusy
  return (
    <FirstEntryPage
      compact={compact}
      icon={<PageIcon icon={BellRing} size={54} compact={compact} />}
      title={firstEntryCopy.notificationTitle}
      error={choices.stepError}
      {...(flow.notificationsCompleted
        ? doneStep(() => goToPage(PAGE.biometrics))
        : {
            text: firstEntryCopy.notificationBody,
            primary: {
              label: firstEntryCopy.enableNotifications,
              loading,
              onPress: () => void choices.enableNotifications(),
            },
            secondary: {
              label: firstEntryCopy.notNow,
              loading,
              onPress: () => void choices.skipNotifications(),
            },
          })}
    />
  )
}

/**
 * The name of the method, derived from the device's label, appears in both the title and the
 * enable button, so the two always match.
 */
export function BiometricsPage({compact, choices, flow, goToPage}: PageProps) {
  const method = biometricName(useAuth().biometricLabel)
  // Has its own flag, unlike the notifications page, which uses `isBusy`.
  const loading = choices.isBiometricsBusy
  return (
    <FirstEntryPage
      compact={compact}
      icon={<PageIcon icon={ScanFace} size={56} compact={compact} />}
      title={firstEntryCopy.biometricTitle(method)}
      error={choices.stepError}
      {...(flow.biometricsCompleted
        ? doneStep(() => goToPage(PAGE.pin))
        : {
            text: firstEntryCopy.biometricBody,
            primary: {
              label: firstEntryCopy.enableBiometrics(method),
              loading,
              onPress: () => void choices.enableBiometrics(),
            },
            secondary: {
              label: firstEntryCopy.notNow,
              loading,
              onPress: () => void choices.skipBiometrics(),
            },
          })}
    />
  )
}

/**
 * Checks for completion first, so going back to a finished PIN step shows the continue button and
 * not an empty form. A flow without `pinCompleted` counts as open.
 */
export function PinPage({compact, choices, flow, goToPage, isCurrent}: PageProps) {
  const {reauthenticateForPin} = useAuth()
  if (flow.pinCompleted) {
    return (
      <FirstEntryPage
        compact={compact}
        icon={<PageIcon icon={LockKeyhole} size={54} compact={compact} />}
        title={pinCopy.setupTitle}
        error={null}
        {...doneStep(() => goToPage(PAGE.training))}
      />
    )
  }
  // Setting a PIN and dismissing the form both lead to `finishPin`, so either one ends the step.
  // On other pages the scroll view stays in its slot but is empty.
  return (
    <PageScroll compact={compact}>
      {/* Unmounted on other pages, to clear the entered digits. */}
      {isCurrent && (
        <PinSetupForm
          embedded
          mode="setup"
          onSetPin={choices.finishPin}
          onDismiss={choices.finishPin}
          onReauthenticate={reauthenticateForPin}
        />
      )}
    </PageScroll>
  )
}

/**
 * Has no completed variant, because this is the last step: completing the flow sets it to null, so
 * there is nothing to come back to.
 */
export const TrainingPage = ({compact, choices}: PageProps) => (
  <FirstEntryPage
    compact={compact}
    icon={<PageIcon icon={GraduationCap} size={54} compact={compact} />}
    title={firstEntryCopy.trainingTitle}
    text={firstEntryCopy.trainingBody}
    hint={firstEntryCopy.trainingSettings}
    error={choices.stepError}
    primary={{
      label: firstEntryCopy.showTraining,
      // True asks for the training, false chooses to explore without it.
      onPress: () => void choices.finishTraining(true),
    }}
    secondary={{
      label: firstEntryCopy.selfGuided,
      onPress: () => void choices.finishTraining(false),
    }}
  />
)
