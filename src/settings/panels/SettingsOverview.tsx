import Database from 'lucide-react-native/icons/database'
import Globe from 'lucide-react-native/icons/globe'
import LogOut from 'lucide-react-native/icons/log-out'
import Moon from 'lucide-react-native/icons/moon'
import ShieldCheck from 'lucide-react-native/icons/shield-check'
import {useTranslation} from '@/i18n/i18n'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {APPEARANCE_OPTIONS, SETTINGS_LANGUAGE_OPTIONS} from '../options'
import type {SettingsPanelId} from '../types'

interface SettingsOverviewProps {
  onOpenPanel: (panel: SettingsPanelId) => void
  onSignOut: () => void
}

export function SettingsOverview({onOpenPanel, onSignOut}: SettingsOverviewProps) {
  const {preference} = useTheme()
  const {groups, rows, misc} = settingsCopy
  const {resolvedLanguage} = useTranslation()
  const language = SETTINGS_LANGUAGE_OPTIONS.find(({value}) => value === resolvedLanguage)
  const appearance = APPEARANCE_OPTIONS.find(({value}) => value === preference)
  return (
    <>
      <SettingsGroup title={groups.account}>
        <SettingsRow
          icon={Globe}
          title={rows.language.title}
          value={language?.label ?? resolvedLanguage}
          onPress={() => onOpenPanel('language')}
        />
        <SettingsRow
          icon={Moon}
          title={rows.appearance.title}
          value={misc[appearance?.labelKey ?? 'appearanceSystem']}
          onPress={() => onOpenPanel('appearance')}
        />
        <SettingsRow icon={LogOut} title={rows.signOut.title} danger onPress={onSignOut} />
      </SettingsGroup>
      <SettingsGroup title={groups.access}>
        <SettingsRow
          icon={ShieldCheck}
          title={rows.security.title}
          subtitle={rows.security.subtitle}
          onPress={() => onOpenPanel('security')}
        />
      </SettingsGroup>
      <SettingsGroup title={groups.data}>
        <SettingsRow
          icon={Database}
          title={rows.data.title}
          subtitle={rows.data.subtitle}
          onPress={() => onOpenPanel('data')}
        />
      </SettingsGroup>
    </>
  )
}
