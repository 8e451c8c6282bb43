import Globe from 'lucide-react-native/icons/globe'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {SETTINGS_LANGUAGE_OPTIONS} from '../options'
import type {PatchSettings} from '../useAccountSettings'
import type {UserSettings} from '../userSettings'

interface LanguagePanelProps {
  settings: UserSettings
  patchSettings: PatchSettings
}

export function LanguagePanel({settings, patchSettings}: LanguagePanelProps) {
  return (
    <SettingsGroup title={settingsCopy.groups.language} isChoice>
      {SETTINGS_LANGUAGE_OPTIONS.map(({label, value}) => (
        <SettingsRow
          key={value}
          icon={Globe}
          title={label}
          selected={settings.lang === value}
          onPress={() => void patchSettings({lang: value})}
        />
      ))}
    </SettingsGroup>
  )
}
