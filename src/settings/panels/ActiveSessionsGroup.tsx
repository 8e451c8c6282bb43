import CircleAlert from 'lucide-react-native/icons/circle-alert'
import Loader from 'lucide-react-native/icons/loader'
import MonitorSmartphone from 'lucide-react-native/icons/monitor-smartphone'
import {useWindowDimensions, View} from 'react-native'
import {formatDate} from '@/i18n/dates'
import {showAlert} from '@/platform/alerts'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {SettingsActionButton} from '../controls/SettingsActionButton'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import type {ActiveSession, useActiveSessions} from './useActiveSessions'

const describe = ({browser, lastSeenAt, ip}: ActiveSession) =>
  [
    browser,
    formatDate(lastSeenAt, {month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit'}),
    ip,
  ]
    .filter(Boolean)
    .join(' · ')

export function ActiveSessionsGroup({
  sessions,
  isLoading,
  hasFailed,
  endingId,
  loadSessions,
  endSession,
}: ReturnType<typeof useActiveSessions>) {
  const colors = useColors()
  // On phones the button's label wraps to two lines, to leave room for the device name.
  const buttonWidth = useWindowDimensions().width < 480 ? 132 : undefined
  const {security} = settingsCopy

  function confirmEnding({id, deviceName}: ActiveSession) {
    const end = () =>
      endSession(id).catch(() =>
        showAlert(settingsCopy.security.closeSessionError, settingsCopy.misc.tryAgain),
      )
    showAlert(security.closeSession, security.closeSessionQuestion(deviceName), [
      {text: settingsCopy.misc.cancel, style: 'cancel'},
      {text: settingsCopy.misc.endSession, style: 'destructive', onPress: () => void end()},
    ])
  }

  return (
    <SettingsGroup title={security.activeSessions}>
      {isLoading && <SettingsRow icon={Loader} title={security.loadingSessions} />}
      {hasFailed && (
        <SettingsRow
          icon={CircleAlert}
          title={security.sessionsLoadError}
          onPress={() => void loadSessions()}
        />
      )}
      {!isLoading && !hasFailed && sessions.length === 0 && (
        <SettingsRow icon={MonitorSmartphone} title={security.noSessions} />
      )}
      {sessions.map(session => (
        <SettingsRow
          key={session.id}
          icon={MonitorSmartphone}
          title={session.deviceName}
          wrapTitle
          subtitle={describe(session)}
          disabled={endingId === session.id}
          right={
            session.isCurrent ? (
              <Text style={{fontSize: 13, color: colors.muted}}>{security.currentDevice}</Text>
            ) : (
              <View style={{maxWidth: buttonWidth}}>
                <SettingsActionButton
                  secondary
                  danger
                  label={security.signOutDevice}
                  accessibilityLabel={`${security.signOutDevice}: ${session.deviceName}`}
                  loading={endingId === session.id}
                  onPress={() => confirmEnding(session)}
                />
              </View>
            )
          }
        />
      ))}
    </SettingsGroup>
  )
}
