import {Portal, PortalProvider} from '@gorhom/portal'
import {Stack} from 'expo-router'
import type {ReactNode} from 'react'
import {StyleSheet} from 'react-native'
import {SafeAreaProvider} from 'react-native-safe-area-context'
import {AuthProvider, useAuth} from '@/auth/AuthProvider'
import {AiConsentProvider} from '@/auth/consent/AiConsentProvider'
import {DataProvider} from '@/data/DataProvider'
import '@/i18n/i18n'
import {I18nProvider} from '@/i18n/I18nProvider'
import {CallRecordingCoordinator} from '@/meetings/recording/CallRecordingCoordinator'
import {NotificationDeviceSync} from '@/notifications/push/NotificationDeviceSync'
import {endPushNotifications} from '@/notifications/push/pushRegistration'
import {TaskRunPushCoordinator} from '@/notifications/push/TaskRunPushCoordinator'
import {CreateFlowsProvider} from '@/onboarding/CreateFlowsProvider'
import {FirstEntryPermissionFlowProvider} from '@/onboarding/FirstEntryPermissionFlowProvider'
import {OnboardingProvider} from '@/onboarding/OnboardingProvider'
import {AlertHost} from '@/platform/alerts'
import {reduceScrollMotion} from '@/platform/reduceScrollMotion'
import {useAppFonts} from '@/platform/fonts'
import {SystemBars} from '@/platform/SystemBars'
import {reloadOnTimeZoneChange} from '@/platform/timeZone'
import {SettingsSheetHost} from '@/settings/SettingsSheetHost'
import {SettingsSheetProvider} from '@/settings/SettingsSheetProvider'
import {BottomSheetHost} from '@/ui/BottomSheetHost'
import {GestureRoot} from '@/ui/GestureRoot'
import {applyGlobalFontFamily, RUBIK_REGULAR_FONT_FAMILY} from '@/ui/Text'
import {ThemeProvider, useTheme} from '@/ui/theme/ThemeProvider'
import {useRestoreLostFocus} from '@/ui/useRestoreLostFocus'
import {useKeyboardActivation} from '@/ui/useKeyboardActivation'
import {AnalyticsIdentitySync} from './analytics/AnalyticsIdentitySync'
import {AnalyticsProvider} from './analytics/AnalyticsProvider'
import {AnalyticsScreenTracker} from './analytics/AnalyticsScreenTracker'
import {AppErrorBoundary} from './AppErrorBoundary'
import {BiometricGate} from './lock/BiometricGate'
import {NotificationPermissionGate} from './NotificationPermissionGate'
import {buildStartupCache} from './startupCache'
import {consumeStartupCache, useIsStartupReady} from './start'

reduceScrollMotion()
reloadOnTimeZoneChange()

export function RootLayout() {
  const [loaded, loadError] = useAppFonts()
  const isStartupReady = useIsStartupReady()
  useKeyboardActivation()
  useRestoreLostFocus()
  if (!isStartupReady || (!loaded && !loadError)) return null
  // If the fonts fail to load, the app starts with the system font.
  if (!loadError) applyGlobalFontFamily()

  return (
    <AnalyticsProvider>
      <AppErrorBoundary>
        <GestureRoot style={styles.fill}>
          <SafeAreaProvider>
            <ThemeProvider>
              <I18nProvider>
                <AuthProvider endPushNotifications={endPushNotifications}>
                  <AnalyticsIdentitySync />
                  <AnalyticsScreenTracker />
                  <AiConsentProvider>
                    <OnboardingProvider>
                      <FirstEntryPermissionFlowProvider>
                        <SettingsSheetProvider>
                          <NotificationDeviceSync />
                          <TaskRunPushCoordinator />
                          <BiometricGate>
                            <AccountScopedDataProvider>
                              <PortalProvider>
                                <BottomSheetHost>
                                  <CreateFlowsProvider>
                                    <ThemedChrome />
                                    <AppStack />
                                    <SettingsSheetHost />
                                  </CreateFlowsProvider>
                                </BottomSheetHost>
                                <Portal name="call-recording-coordinator">
                                  <CallRecordingCoordinator />
                                </Portal>
                              </PortalProvider>
                            </AccountScopedDataProvider>
                          </BiometricGate>
                          <NotificationPermissionGate />
                        </SettingsSheetProvider>
                      </FirstEntryPermissionFlowProvider>
                    </OnboardingProvider>
                  </AiConsentProvider>
                </AuthProvider>
              </I18nProvider>
              <ThemedAlerts />
            </ThemeProvider>
          </SafeAreaProvider>
        </GestureRoot>
      </AppErrorBoundary>
    </AnalyticsProvider>
  )
}

/** Mounts a new data store for each account, so that no data is left in memory after a switch. */
function AccountScopedDataProvider({children}: {children: ReactNode}) {
  const {user} = useAuth()
  return (
    <DataProvider
      key={user?.id ?? 'signed-out'}
      buildStartupCache={buildStartupCache}
      takeStartupCache={consumeStartupCache}
    >
      {children}
    </DataProvider>
  )
}

function ThemedChrome() {
  const {colors, mode, preference} = useTheme()
  return (
    <SystemBars
      content={mode === 'dark' ? 'light' : 'dark'}
      background={colors.background}
      scheme={preference === 'system' ? 'auto' : preference}
    />
  )
}

function ThemedAlerts() {
  const {colors} = useTheme()
  return (
    <AlertHost
      background={colors.surface}
      ink={colors.ink}
      muted={colors.muted}
      border={colors.border}
      accent={colors.amber}
      danger={colors.rose}
      fontFamily={RUBIK_REGULAR_FONT_FAMILY}
    />
  )
}

const settingsOptions = {
  animation: 'fade',
  presentation: 'transparentModal',
  contentStyle: {backgroundColor: 'transparent'},
} as const

function AppStack() {
  const {colors} = useTheme()
  return (
    <Stack screenOptions={{headerShown: false, contentStyle: {backgroundColor: colors.background}}}>
      <Stack.Screen name="(tabs)" />
      <Stack.Screen name="auth" />
      <Stack.Screen name="auth-callback" />
      <Stack.Screen name="verify-email" />
      <Stack.Screen name="book/[slug]" />
      <Stack.Screen name="invite/[token]" />
      <Stack.Screen name="invites/[token]" />
      <Stack.Screen name="activity" />
      <Stack.Screen name="settings/index" options={settingsOptions} />
      <Stack.Screen name="settings/integrations" options={settingsOptions} />
      <Stack.Screen name="settings/security" options={settingsOptions} />
    </Stack>
  )
}

const styles = StyleSheet.create({fill: {flex: 1}})
