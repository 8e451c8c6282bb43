import {ActivityIndicator, StyleSheet, View} from 'react-native'
import type {ApiFetch, UserProfile} from '@/auth/types'
import {type DateValue, formatDate} from '@/i18n/dates'
import {BrandMark} from '@/ui/marks/BrandMark'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {StatusRadioIndicator} from '../controls/ConnectionMarks'
import {InlineBackButton} from '../controls/InlineBackButton'
import {PanelViews} from '../controls/PanelViews'
import {SettingsActionButton} from '../controls/SettingsActionButton'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsInfo} from '../controls/SettingsInfo'
import {SettingsRow, type SettingsRowProps} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import type {UserSettings} from '../userSettings'
import {useGoogleCalendar} from './useGoogleCalendar'
import {type IntegrationId, useIntegrationActions} from './useIntegrationActions'
import {useTelegramBot} from './useTelegramBot'

interface IntegrationsPanelProps {
  apiFetch: ApiFetch
  googleCalendarCallback: boolean
  onGoogleCalendarCallbackHandled?: () => void
  onTelegramBotUnlinked: (settings: UserSettings, user: UserProfile | null) => void
  refreshEvents: () => Promise<void>
  settings: UserSettings
  /** False until the account's settings are loaded; until then `settings` contains defaults. */
  isKnown: boolean
  user: UserProfile | null
}

const MOMENT = {month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit'} as const
const momentText = (value: DateValue) => formatDate(value, MOMENT)

export function IntegrationsPanel(props: IntegrationsPanelProps) {
  const {apiFetch, refreshEvents, settings, user} = props
  const {muted} = useColors()
  const actions = useIntegrationActions()
  const {openId, setOpenId} = actions
  const google = useGoogleCalendar({
    apiFetch,
    hasReturned: props.googleCalendarCallback,
    onReturnHandled: props.onGoogleCalendarCallbackHandled,
    refreshEvents,
    actions,
  })
  const telegram = useTelegramBot({
    apiFetch,
    settings,
    user,
    onUnlinked: props.onTelegramBotUnlinked,
    actions,
  })
  const showList = () => setOpenId(null)
  useBackKey(openId !== null, showList)

  const {groups, integrations} = settingsCopy
  const isGoogleConnected = google.status?.connected === true
  const rows: Record<IntegrationId, SettingsRowProps & {isConnected: boolean}> = {
    googleCalendar: {
      isConnected: isGoogleConnected,
      iconNode: <BrandMark name="google" size={20} />,
      title: integrations.googleCalendar,
      subtitle: isGoogleConnected ? google.status?.googleEmail : undefined,
      mark: google.isStatusLoading ? (
        <ActivityIndicator size="small" color={muted} />
      ) : (
        // Show no status if it could not be loaded.
        google.status && <StatusRadioIndicator connected={isGoogleConnected} />
      ),
    },
    telegramBot: {
      isConnected: telegram.isConnected,
      iconNode: <BrandMark name="telegram" size={20} />,
      title: integrations.telegramBot,
      subtitle: telegram.isConnected ? user?.email : undefined,
      mark: props.isKnown && <StatusRadioIndicator connected={telegram.isConnected} />,
    },
  }

  const problem = actions.errorText !== null && (
    <SettingsInfo tone="danger" text={actions.errorText} />
  )
  if (openId === null) {
    return (
      <PanelViews view="list">
        <SettingsGroup title={groups.integrations}>
          {(['googleCalendar', 'telegramBot'] as const).map(id => {
            const {isConnected: _, ...row} = rows[id]
            return <SettingsRow key={id} {...row} onPress={() => setOpenId(id)} />
          })}
          {problem}
        </SettingsGroup>
      </PanelViews>
    )
  }

  const {isConnected, ...row} = rows[openId]
  const {connectedTitle, connectQuestion} = integrations
  return (
    <PanelViews view={openId}>
      <InlineBackButton label={groups.integrations} onPress={showList} />
      <SettingsGroup title={(isConnected ? connectedTitle : connectQuestion)(row.title)}>
        <SettingsRow {...row} />
        {openId === 'googleCalendar' ? (
          <GoogleCalendarFacts google={google} />
        ) : (
          <TelegramBotFacts telegram={telegram} email={user?.email} />
        )}
        {problem}
        {openId === 'googleCalendar' && google.successText !== null && (
          <SettingsInfo tone="success" text={google.successText} />
        )}
        <View style={styles.actions}>
          {openId === 'googleCalendar' ? (
            <GoogleCalendarActions google={google} busy={actions.busy} />
          ) : (
            <TelegramBotActions telegram={telegram} busy={actions.busy} />
          )}
        </View>
      </SettingsGroup>
    </PanelViews>
  )
}

type Google = ReturnType<typeof useGoogleCalendar>
type Telegram = ReturnType<typeof useTelegramBot>
type Busy = ReturnType<typeof useIntegrationActions>['busy']

function GoogleCalendarFacts({google: {status}}: {google: Google}) {
  const {integrations, values} = settingsCopy
  if (!status?.connected) return null
  const connectedAt = momentText(status.connectedAt)
  return (
    <>
      <SettingsRow title={integrations.account} value={status.googleEmail || values.empty} />
      <SettingsRow
        title={integrations.lastSync}
        wrapTitle
        value={momentText(status.lastSyncedAt) || integrations.notSynced}
      />
      {connectedAt !== '' && <SettingsRow title={integrations.connectedAt} value={connectedAt} />}
      {status.needsReconnect && (
        <SettingsInfo text={integrations.googleCalendarReconnectRequired} />
      )}
    </>
  )
}

function GoogleCalendarActions({google, busy}: {google: Google; busy: Busy}) {
  const {integrations} = settingsCopy
  if (google.isStatusLoading) {
    return <SettingsActionButton label={integrations.checkingStatus} disabled />
  }
  const isBusy = busy !== null
  const connect = (label: string) => (
    <SettingsActionButton
      label={label}
      loading={busy === 'connect'}
      disabled={isBusy}
      onPress={() => void google.connect()}
    />
  )
  if (!google.status?.connected) return connect(integrations.connect)
  return (
    <>
      <SettingsActionButton
        label={integrations.sync}
        loading={busy === 'sync'}
        disabled={isBusy}
        onPress={() => void google.sync()}
      />
      {google.status.needsReconnect && connect(integrations.reconnect)}
      <SettingsActionButton
        label={integrations.disconnect}
        danger
        loading={busy === 'disconnect'}
        disabled={isBusy}
        onPress={() => void google.disconnect()}
      />
    </>
  )
}

function TelegramBotFacts({telegram, email}: {telegram: Telegram; email?: string | null}) {
  const {integrations, values} = settingsCopy
  return (
    <>
      {telegram.isConnected && (
        <>
          <SettingsRow title={integrations.account} value={email || values.empty} />
          <SettingsInfo tone="success" text={integrations.telegramBotConnected} />
        </>
      )}
      {telegram.isWatching && <SettingsInfo isBusy text={integrations.telegramBotPolling} />}
    </>
  )
}

function TelegramBotActions({telegram, busy}: {telegram: Telegram; busy: Busy}) {
  const {integrations} = settingsCopy
  return telegram.isConnected ? (
    <SettingsActionButton
      label={integrations.disconnect}
      danger
      loading={busy === 'disconnect'}
      disabled={busy !== null}
      onPress={telegram.disconnect}
    />
  ) : (
    <SettingsActionButton
      label={integrations.openTelegramChat}
      loading={busy === 'connect'}
      disabled={busy !== null || telegram.isWatching}
      onPress={() => void telegram.connect()}
    />
  )
}

const styles = StyleSheet.create({actions: {padding: 14, gap: 8}})
