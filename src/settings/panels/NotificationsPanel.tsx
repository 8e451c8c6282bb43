import type {LucideIcon} from 'lucide-react-native'
import Bell from 'lucide-react-native/icons/bell'
import CalendarDays from 'lucide-react-native/icons/calendar-days'
import Clock from 'lucide-react-native/icons/clock'
import Mail from 'lucide-react-native/icons/mail'
import MessageCircle from 'lucide-react-native/icons/message-circle'
import ShieldCheck from 'lucide-react-native/icons/shield-check'
import Smartphone from 'lucide-react-native/icons/smartphone'
import {BooleanRadioControl} from '../controls/BooleanRadioControl'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {canEnableTelegramNotifications, isTelegramBotConnected} from '../integrations/telegramBot'
import type {PatchSettings} from '../useAccountSettings'
import type {UserSettings} from '../userSettings'

interface NotificationsPanelProps {
  settings: UserSettings
  patchSettings: PatchSettings
  onAllNotificationsChange: (isOn: boolean) => Promise<void>
  onPushNotificationsChange: (isOn: boolean) => Promise<void>
  /** False until the account's settings are loaded; until then `settings` contains defaults. */
  isKnown: boolean
  /** Set while a change is being saved; only one at a time is allowed. */
  disabled: boolean
}

const KINDS = [
  {icon: Clock, name: 'deadlines', field: 'deadlineNotificationsEnabled'},
  {icon: CalendarDays, name: 'calendar', field: 'calendarNotificationsEnabled'},
  {icon: ShieldCheck, name: 'system', field: 'systemNotificationsEnabled'},
] as const

export function NotificationsPanel({
  settings,
  patchSettings,
  onAllNotificationsChange,
  onPushNotificationsChange,
  isKnown,
  disabled: isBusy,
}: NotificationsPanelProps) {
  const disabled = isBusy || !isKnown
  const shown = (value: unknown) => (isKnown ? Boolean(value) : null)
  const {groups, notificationRows} = settingsCopy
  const isAllOn = Boolean(settings.notificationsEnabled)
  const canUseTelegram = canEnableTelegramNotifications(settings)
  const isOff = disabled || !isAllOn
  return (
    <>
      <SettingsGroup title={groups.notificationChannels}>
        <SwitchRow
          icon={Bell}
          title={notificationRows.all}
          value={shown(isAllOn)}
          disabled={disabled}
          onChange={onAllNotificationsChange}
        />
        <SwitchRow
          icon={Smartphone}
          title={notificationRows.push}
          value={shown(settings.pwaNotificationsEnabled)}
          disabled={isOff}
          onChange={onPushNotificationsChange}
          testID="notifications-row-push"
        />
        <SwitchRow
          icon={Mail}
          title={notificationRows.email}
          value={shown(settings.emailNotificationsEnabled)}
          disabled={isOff}
          onChange={emailNotificationsEnabled => patchSettings({emailNotificationsEnabled})}
          testID="notifications-row-email"
        />
        <SwitchRow
          icon={MessageCircle}
          title={notificationRows.telegram}
          subtitle={
            isKnown && !isTelegramBotConnected(settings)
              ? notificationRows.telegramBotRequired
              : undefined
          }
          value={shown(canUseTelegram && settings.telegramNotificationsEnabled)}
          disabled={disabled || !canUseTelegram}
          onChange={telegramNotificationsEnabled => patchSettings({telegramNotificationsEnabled})}
          testID="notifications-row-telegram"
        />
      </SettingsGroup>
      <SettingsGroup title={groups.notificationTypes}>
        {KINDS.map(({icon, name, field}) => (
          <SwitchRow
            key={name}
            icon={icon}
            title={notificationRows[name]}
            value={isKnown ? settings[field] : null}
            disabled={isOff}
            onChange={isOn => patchSettings({[field]: isOn})}
            testID={name === 'deadlines' ? 'notifications-row-deadlines' : undefined}
          />
        ))}
      </SettingsGroup>
    </>
  )
}

interface SwitchRowProps {
  icon: LucideIcon
  title: string
  subtitle?: string
  value: boolean | null
  disabled: boolean
  onChange: (isOn: boolean) => Promise<void>
  testID?: string
}

const SwitchRow = ({value, disabled, onChange, ...row}: SwitchRowProps) => (
  <SettingsRow
    {...row}
    wrapTitle
    right={
      <BooleanRadioControl
        accessibilityLabel={row.title}
        value={value}
        disabled={disabled}
        onChange={isOn => void onChange(isOn)}
      />
    }
  />
)
