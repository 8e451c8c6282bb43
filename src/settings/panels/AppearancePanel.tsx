import Moon from 'lucide-react-native/icons/moon'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {APPEARANCE_OPTIONS} from '../options'

/** Theme setting, stored only on this device. */
export function AppearancePanel() {
  const {preference, setPreference} = useTheme()
  return (
    <SettingsGroup title={settingsCopy.rows.appearance.title} isChoice>
      {APPEARANCE_OPTIONS.map(({labelKey, value}) => (
        <SettingsRow
          key={value}
          icon={Moon}
          title={settingsCopy.misc[labelKey]}
          selected={preference === value}
          onPress={() => setPreference(value)}
        />
      ))}
    </SettingsGroup>
  )
}
