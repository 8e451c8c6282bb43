import Globe from 'lucide-react-native/icons/globe'
import {useTranslation} from '@/i18n/i18n'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {SETTINGS_LANGUAGE_OPTIONS} from '../options'
import type {PatchSettings} from '../useAccountSettings'

export function LanguagePanel({patchSettings}: {patchSettings: PatchSettings}) {
  // The language in use: before the settings have been read, they name one that nobody chose.
  const {resolvedLanguage} = useTranslation()
  return (
    <SettingsGroup title={settingsCopy.groups.language} isChoice>
      {SETTINGS_LANGUAGE_OPTIONS.map(({label, value}) => (
        <SettingsRow
          key={value}
          icon={Globe}
          title={label}
          selected={resolvedLanguage === value}
          onPress={() => void patchSettings({lang: value})}
        />
      ))}
    </SettingsGroup>
  )
}
