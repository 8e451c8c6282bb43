import ShieldQuestionMark from 'lucide-react-native/icons/shield-question-mark'
import Trash2 from 'lucide-react-native/icons/trash-2'
import {ActivityIndicator} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAiConsent} from '@/auth/consent/context'
import {getLegalUrl, resolveLegalLocale} from '@/auth/consent/legal'
import {i18n} from '@/i18n/i18n'
import {links} from '@/platform/links'
import {AIIcon} from '@/ui/marks/AIIcon'
import {useColors} from '@/ui/theme/ThemeProvider'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {SwitchLikeControl} from '../controls/SwitchLikeControl'
import {settingsCopy} from '../copy'
import type {AccountDeletionHandlers} from '../useAccountDeletionHandlers'
import {useConfirmedDeletion} from './useConfirmedDeletion'

interface DataPrivacyPanelProps extends AccountDeletionHandlers {
  /** Shows the consent prompt inside the settings sheet. */
  onRequestAiConsent: () => Promise<boolean>
}

export function DataPrivacyPanel({onRequestAiConsent, ...steps}: DataPrivacyPanelProps) {
  const {hasAiConsent, isAiConsentSaving, revokeAiConsent} = useAiConsent()
  const {running, askAboutAccount, askAboutData} = useConfirmedDeletion(steps)
  const {rose} = useColors()
  const {groups, dataRows} = settingsCopy
  const isDeleting = running !== null
  const isAiLocked = isAiConsentSaving || isDeleting
  const spinner = <ActivityIndicator size="small" color={rose} />

  // The switch follows `hasAiConsent`, so the result isn't needed here.
  async function toggleAiProcessing(isOn: boolean) {
    try {
      if (isOn) await onRequestAiConsent()
      else await revokeAiConsent()
    } catch (error) {
      showErrorAlert(settingsCopy.dataRows.aiProcessing, error, settingsCopy.misc.tryAgain)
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
        disabled={isAiLocked}
        right={
          <SwitchLikeControl
            accessibilityLabel={dataRows.aiProcessing}
            value={hasAiConsent}
            disabled={isAiLocked}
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
      <SettingsRow
        icon={Trash2}
        title={dataRows.deleteAccount}
        danger
        disabled={isDeleting}
        mark={running === 'account' ? spinner : undefined}
        onPress={askAboutAccount}
      />
      <SettingsRow
        icon={Trash2}
        title={dataRows.deleteAll}
        subtitle={dataRows.deleteAllSubtitle}
        danger
        disabled={isDeleting}
        mark={running === 'data' ? spinner : undefined}
        onPress={askAboutData}
      />
    </SettingsGroup>
  )
}
