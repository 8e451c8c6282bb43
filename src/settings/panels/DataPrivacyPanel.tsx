import ShieldQuestionMark from 'lucide-react-native/icons/shield-question-mark'
import {tellFailure} from '@/auth/api/tellFailure'
import {useAiConsent} from '@/auth/consent/context'
import {getLegalUrl, resolveLegalLocale} from '@/auth/consent/legal'
import {i18n} from '@/i18n/i18n'
import {links} from '@/platform/links'
import {AIIcon} from '@/ui/marks/AIIcon'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {SwitchLikeControl} from '../controls/SwitchLikeControl'
import {settingsCopy} from '../copy'

interface DataPrivacyPanelProps {
  /** Asks for the consent inside the settings. */
  onRequestAiConsent: () => Promise<boolean>
}

export function DataPrivacyPanel({onRequestAiConsent}: DataPrivacyPanelProps) {
  const {hasAiConsent, isAiConsentSaving, revokeAiConsent} = useAiConsent()
  const {groups, dataRows} = settingsCopy

  // The answer shows in `hasAiConsent`.
  async function toggleAiProcessing(isOn: boolean) {
    try {
      if (isOn) await onRequestAiConsent()
      else await revokeAiConsent()
    } catch (error) {
      tellFailure(settingsCopy.dataRows.aiProcessing, error, settingsCopy.misc.tryAgain)
    }
  }

  function openPrivacyPolicy() {
    const address = getLegalUrl('privacy', resolveLegalLocale(i18n.language))
    links.openUrl(address).catch(() => {})
  }

  return (
    <SettingsGroup title={groups.data}>
      <SettingsRow
        iconNode={<AIIcon size={34} />}
        bareIcon
        title={dataRows.aiProcessing}
        subtitle={dataRows.aiProcessingSubtitle}
        disabled={isAiConsentSaving}
        right={
          <SwitchLikeControl
            accessibilityLabel={dataRows.aiProcessing}
            value={hasAiConsent}
            disabled={isAiConsentSaving}
            onChange={isOn => void toggleAiProcessing(isOn)}
          />
        }
      />
      <SettingsRow
        icon={ShieldQuestionMark}
        title={dataRows.privacyPolicy}
        subtitle={dataRows.privacyPolicySubtitle}
        external
        onPress={openPrivacyPolicy}
      />
    </SettingsGroup>
  )
}
