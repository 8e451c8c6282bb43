/*
 * Shows the content of the settings: a header, then the requested panel or, if the ID has no
 * panel, the overview. One account hook supplies the settings and the function that changes them,
 * and the panels receive both as props. The panel ID is local state, so going back simply means
 * requesting "overview". The sign-out dialog and the time picker sit outside the scroll view and
 * are driven by state from this component. Without a session, a sign-in group replaces the panel
 * content.
 */
import {BottomSheetScrollView, type BottomSheetScrollViewMethods} from '@gorhom/bottom-sheet'
import Key from 'lucide-react-native/icons/key'
import User from 'lucide-react-native/icons/user'
import {type ComponentRef, type ReactNode, useEffect, useEffectEvent, useRef, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {SignOutConfirmDialog} from '@/auth/sign-out/SignOutConfirmDialog'
import {useSignOut} from '@/auth/sign-out/useSignOut'
import {useDataSelector} from '@/data/context'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {UnderlinedTitle} from '@/ui/kit/UnderlinedTitle'
import {Text} from '@/ui/Text'
import {radii} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {useFocusOnViewSwitch} from '@/ui/useFocusOnViewSwitch'
import {InlineBackButton} from './controls/InlineBackButton'
import {SettingsGroup} from './controls/SettingsGroup'
import {SettingsInfo} from './controls/SettingsInfo'
import {SettingsRow} from './controls/SettingsRow'
import {settingsCopy} from './copy'
import {AppearancePanel} from './panels/AppearancePanel'
import {DataPrivacyPanel} from './panels/DataPrivacyPanel'
import {IntegrationsPanel} from './panels/IntegrationsPanel'
import {LanguagePanel} from './panels/LanguagePanel'
import {NotificationsPanel} from './panels/NotificationsPanel'
import {OnboardingSettingsPanel} from './panels/OnboardingSettingsPanel'
import {ProfilePanel} from './panels/ProfilePanel'
import {SchedulePanel} from './panels/SchedulePanel'
import {SecurityPanel} from './panels/SecurityPanel'
import {SettingsOverview} from './panels/SettingsOverview'
import {SignInPanel} from './panels/SignInPanel'
import {SupportPanel} from './panels/SupportPanel'
import {TimeRangePickerModal, type TimeRangeTarget} from './TimeRangePickerModal'
import type {SettingsPanelId} from './types'
import {useAccountSettings} from './useAccountSettings'
import {useAccountDeletionHandlers} from './useAccountDeletionHandlers'
import {useNotificationSwitches} from './useNotificationSwitches'

interface SettingsScreenProps {
  /**
   * Used only as initial state, so changing this prop doesn't switch the panel of a screen that is
   * already mounted.
   */
  initialPanel: SettingsPanelId
  /** Set when Google Calendar's authorization page has led back to the settings. */
  googleCalendarCallback: boolean
  /**
   * Lets the owner of googleCalendarCallback reset its own value once the return has been handled.
   */
  onGoogleCalendarCallbackHandled?: () => void
  /**
   * Closes the settings and resolves after the closing animation, so the sheet doesn't cover the
   * sign-in screen.
   */
  onBeforeSessionExit: () => Promise<void>
  /** Closes the settings and expands the tutorial on the Today screen. */
  onOpenOnboarding?: () => void
  onRequestAiConsent: () => Promise<boolean>
}

/** Shows one settings panel with its title, or the overview. */
export function SettingsScreen({
  initialPanel,
  googleCalendarCallback,
  onGoogleCalendarCallbackHandled,
  onBeforeSessionExit,
  onOpenOnboarding,
  onRequestAiConsent,
}: SettingsScreenProps) {
  const auth = useAuth()
  // Called once here and shared, so the header, the notification switches and the panels see the
  // same loading and saving state.
  const account = useAccountSettings()
  const onboardingProgress = useOnboarding().progress
  const {settings, user, patchSettings, onUserUpdated} = account
  // Passed to the panels in place of the apiFetch from auth. SecurityPanel must receive it after
  // the {...auth} spread, because the later of two equal props wins in JSX.
  const apiFetch = useApiFetchWithTimeout()
  const switches = useNotificationSwitches(account)
  // Gets the same callback as signOut, so that both ways of ending a session can close the
  // settings first.
  const deletions = useAccountDeletionHandlers(onBeforeSessionExit)
  const signOut = useSignOut(onBeforeSessionExit)
  const refreshEvents = useDataSelector(data => data.refreshEvents)
  // Set only until the return from Google Calendar is handled, so that reopening the panel doesn't
  // handle it again.
  const [hasReturned, setHasReturned] = useState(googleCalendarCallback)
  // Null while no range is being edited. The schedule panel sets the target, and the picker clears
  // it on cancel and on completion.
  const [timeRange, setTimeRange] = useState<TimeRangeTarget | null>(null)
  // The setter serves as navigation: the overview calls it with the ID of a panel, and going back
  // calls it with "overview".
  const [requested, openPanel] = useState(initialPanel)
  const colors = useColors()
  const insets = useSafeAreaInsets()
  const scroll = useRef<BottomSheetScrollViewMethods>(null)
  const header = useRef<ComponentRef<typeof View>>(null)
  // The returned ref belongs on the container of the panel content, while the header is passed in
  // as a ref of its own.
  const content = useFocusOnViewSwitch(requested, header)
  // An effect event reads the current loadFailure without making it a dependency of the effect
  // below. As a dependency, each new failure would start another load, which could repeat
  // endlessly while the device is offline.
  const retryFailedLoad = useEffectEvent(() => {
    if (account.loadFailure !== null) void account.loadSettings()
  })
  // Runs on mount and whenever another panel is requested. The scroll view stays mounted across
  // panels, so without the reset a new panel would open at the scroll position of the previous
  // one.
  useEffect(() => {
    retryFailedLoad()
    scroll.current?.scrollTo({y: 0, animated: false})
  }, [requested])

  // The elements for these panels are created on each render, but only the selected one is
  // mounted, so a panel loses its local state when the user leaves it. The map is partial because
  // "overview" has no entry and is rendered separately.
  const panels: Partial<Record<SettingsPanelId, {title: string; content: ReactNode}>> = {
    profile: {
      title: settingsCopy.rows.profile.title,
      content: <ProfilePanel {...{apiFetch, user, onUserUpdated}} />,
    },
    language: {
      title: settingsCopy.rows.language.title,
      content: <LanguagePanel {...{settings, patchSettings}} />,
    },
    appearance: {title: settingsCopy.rows.appearance.title, content: <AppearancePanel />},
    signIn: {
      title: settingsCopy.rows.signIn.title,
      content: <SignInPanel {...{apiFetch, user, onUserUpdated}} />,
    },
    security: {
      title: settingsCopy.rows.security.title,
      content: (
        <SecurityPanel
          {...auth}
          apiFetch={apiFetch}
          email={user?.email || auth.user?.email || null}
          onOpenBiometricSettings={auth.openBiometricSettings}
          onSetPin={auth.showPinSetupPrompt}
          onShowSessions={() => scroll.current?.scrollToEnd()}
          onDisablePin={auth.disablePinUnlock}
        />
      ),
    },
    onboarding: {
      title: settingsCopy.rows.onboarding.title,
      content: (
        <OnboardingSettingsPanel
          progress={onboardingProgress}
          onOpenOnboarding={onOpenOnboarding}
        />
      ),
    },
    notifications: {
      title: settingsCopy.rows.notifications.title,
      content: (
        <NotificationsPanel
          settings={settings}
          patchSettings={patchSettings}
          onAllNotificationsChange={switches.onAllNotificationsChange}
          onPushNotificationsChange={switches.onPushNotificationsChange}
          isKnown={account.isLoaded}
          disabled={switches.isBusy || account.isSaving}
        />
      ),
    },
    schedule: {
      title: settingsCopy.rows.schedule.title,
      content: (
        <SchedulePanel
          settings={settings}
          patchSettings={patchSettings}
          disabled={!account.isLoaded}
          onOpenTimePicker={setTimeRange}
        />
      ),
    },
    integrations: {
      title: settingsCopy.rows.integrations.title,
      content: (
        <IntegrationsPanel
          apiFetch={apiFetch}
          googleCalendarCallback={hasReturned}
          onGoogleCalendarCallbackHandled={() => {
            // The local flag was only initialized from the prop and doesn't follow it, so both are
            // reset: this one for reopening the panel on this screen, the owner's for a later
            // mount.
            setHasReturned(false)
            onGoogleCalendarCallbackHandled?.()
          }}
          onTelegramBotUnlinked={account.onTelegramBotUnlinked}
          refreshEvents={refreshEvents}
          settings={settings}
          isKnown={account.isLoaded}
          user={user}
        />
      ),
    },
    data: {
      title: settingsCopy.rows.data.title,
      content: <DataPrivacyPanel {...deletions} onRequestAiConsent={onRequestAiConsent} />,
    },
    support: {
      title: settingsCopy.groups.support,
      content: <SupportPanel apiFetch={apiFetch} />,
    },
  }
  // Undefined on the overview. The title, the back button, the back key and the content all depend
  // on this one value.
  const panel = panels[requested]
  const showOverview = () => openPanel('overview')
  // The first argument is false on the overview, where there is no panel to go back from.
  useBackKey(panel !== undefined, showOverview)

  // The loading note and the error message appear above the content and don't replace it. Panels
  // stay reachable while settings are missing, which is why several of them receive isKnown or
  // disabled.
  return (
    <>
      <View ref={header} style={styles.header}>
        <UnderlinedTitle>{panel?.title ?? settingsCopy.title}</UnderlinedTitle>
        {account.isSaving && (
          <Text accessibilityLiveRegion="polite" style={[styles.saving, {color: colors.muted}]}>
            {settingsCopy.saving}
          </Text>
        )}
      </View>
      <BottomSheetScrollView
        ref={scroll}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={{paddingHorizontal: 16, paddingBottom: insets.bottom + 24}}
      >
        <View ref={content} style={styles.content}>
          {panel && <InlineBackButton label={settingsCopy.title} onPress={showOverview} />}
          {account.isFirstLoad && (
            <View style={styles.info}>
              <SettingsInfo text={settingsCopy.loading} />
            </View>
          )}
          {account.loadFailure !== null && (
            <View style={styles.info}>
              <SettingsInfo
                tone="danger"
                text={getUserFacingMessage(
                  account.loadFailure,
                  settingsCopy.misc.loadSettingsError,
                )}
              />
            </View>
          )}
          {auth.isAuthenticated ? (
            (panel?.content ?? (
              <SettingsOverview
                onboardingProgress={onboardingProgress}
                settings={settings}
                isKnown={account.isLoaded}
                user={user}
                onOpenPanel={openPanel}
                onSignOut={signOut.ask}
              />
            ))
          ) : (
            <SignedOutGroup onSignIn={auth.startLogin} />
          )}
        </View>
      </BottomSheetScrollView>
      <SignOutConfirmDialog {...signOut.dialog} />
      <TimeRangePickerModal
        settings={settings}
        target={timeRange}
        onCancel={() => setTimeRange(null)}
        onDone={({start, end}) => {
          // This only schedules a new state. The timeRange read below is the value captured by
          // this render, so it still tells which range was edited.
          setTimeRange(null)
          // A target of "work" changes only the two work times; otherwise only the two break times
          // are changed. The other pair is left out of the patch.
          void patchSettings(
            timeRange === 'work'
              ? {workTimeStart: start, workTimeEnd: end}
              : {breakTimeStart: start, breakTimeEnd: end},
          )
        }}
      />
    </>
  )
}

/**
 * The first row has no onPress and only explains the situation; the second one starts the login.
 */
const SignedOutGroup = ({onSignIn}: {onSignIn: () => void}) => (
  <SettingsGroup title={settingsCopy.groups.account}>
    <SettingsRow
      icon={User}
      title={settingsCopy.misc.notAuthorizedTitle}
      subtitle={settingsCopy.misc.notAuthorizedSubtitle}
    />
    <SettingsRow
      icon={Key}
      title={settingsCopy.misc.signInAction}
      subtitle={settingsCopy.rows.signIn.subtitle}
      onPress={onSignIn}
    />
  </SettingsGroup>
)

/**
 * Only fixed values belong here. The muted color and the bottom padding come from hooks and are
 * added inline: with a bottom inset of 34, for example, the padding is 34 + 24 = 58. In info,
 * overflow must be hidden so that the message's background is clipped to the rounded corners.
 */
const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    paddingHorizontal: 20,
    paddingBottom: 14,
    // The header receives focus only for screen readers, so it needs no focus ring.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  saving: {fontSize: 13},
  info: {borderRadius: radii.md, overflow: 'hidden'},
  content: {gap: 18},
})
