import Bell from 'lucide-react-native/icons/bell'
import Clock from 'lucide-react-native/icons/clock'
import Database from 'lucide-react-native/icons/database'
import Globe from 'lucide-react-native/icons/globe'
import GraduationCap from 'lucide-react-native/icons/graduation-cap'
import Key from 'lucide-react-native/icons/key'
import LogOut from 'lucide-react-native/icons/log-out'
import MessageCircle from 'lucide-react-native/icons/message-circle'
import Moon from 'lucide-react-native/icons/moon'
import Puzzle from 'lucide-react-native/icons/puzzle'
import ShieldCheck from 'lucide-react-native/icons/shield-check'
import User from 'lucide-react-native/icons/user'
import {signOutCopy} from '@/auth/sign-out/copy'
import type {UserProfile} from '@/auth/types'
import type {OnboardingContextValue} from '@/onboarding/OnboardingProvider'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {APPEARANCE_OPTIONS, SETTINGS_LANGUAGE_OPTIONS} from '../options'
import {describeSchedule} from '../scheduleSummary'
import type {SettingsPanelId} from '../types'
import type {UserSettings} from '../userSettings'

interface SettingsOverviewProps {
  onboardingProgress: OnboardingContextValue['progress']
  settings: UserSettings
  /** False until the account's settings are loaded; until then `settings` contains defaults. */
  isKnown: boolean
  user: UserProfile | null
  onOpenPanel: (panel: SettingsPanelId) => void
  onSignOut: () => void
}

export function SettingsOverview({
  onboardingProgress,
  settings,
  isKnown,
  user,
  onOpenPanel,
  onSignOut,
}: SettingsOverviewProps) {
  const {preference} = useTheme()
  const {groups, rows, misc, feedback, values} = settingsCopy
  const language = SETTINGS_LANGUAGE_OPTIONS.find(({value}) => value === settings.lang)
  const appearance = APPEARANCE_OPTIONS.find(({value}) => value === preference)
  const methodCount = user?.authProviders?.length ?? 0
  return (
    <>
      <SettingsGroup title={groups.account}>
        <SettingsRow icon={User} {...rows.profile} onPress={() => onOpenPanel('profile')} />
        <SettingsRow
          icon={Globe}
          title={rows.language.title}
          value={language?.label ?? settings.lang}
          onPress={() => onOpenPanel('language')}
        />
        <SettingsRow
          icon={Moon}
          title={rows.appearance.title}
          value={misc[appearance?.labelKey ?? 'appearanceSystem']}
          onPress={() => onOpenPanel('appearance')}
        />
        <SettingsRow icon={LogOut} title={signOutCopy.leaveAccount} danger onPress={onSignOut} />
      </SettingsGroup>
      <SettingsGroup title={groups.access}>
        <SettingsRow
          icon={Key}
          {...rows.signIn}
          value={methodCount > 0 ? values.connectedCount(methodCount) : undefined}
          onPress={() => onOpenPanel('signIn')}
        />
        <SettingsRow
          icon={ShieldCheck}
          {...rows.security}
          onPress={() => onOpenPanel('security')}
        />
      </SettingsGroup>
      <SettingsGroup title={groups.app}>
        <SettingsRow
          icon={GraduationCap}
          title={rows.onboarding.title}
          subtitle={describeTutorial(onboardingProgress)}
          onPress={() => onOpenPanel('onboarding')}
        />
        <SettingsRow
          icon={Bell}
          {...rows.notifications}
          onPress={() => onOpenPanel('notifications')}
        />
        <SettingsRow
          icon={Clock}
          title={rows.schedule.title}
          subtitle={isKnown ? describeSchedule(settings) : undefined}
          onPress={() => onOpenPanel('schedule')}
        />
        <SettingsRow
          icon={Puzzle}
          {...rows.integrations}
          onPress={() => onOpenPanel('integrations')}
        />
      </SettingsGroup>
      <SettingsGroup title={groups.data}>
        <SettingsRow icon={Database} {...rows.data} onPress={() => onOpenPanel('data')} />
      </SettingsGroup>
      <SettingsGroup title={groups.support}>
        <SettingsRow
          icon={MessageCircle}
          title={feedback.title}
          subtitle={misc.feedbackSubtitle}
          onPress={() => onOpenPanel('support')}
        />
      </SettingsGroup>
    </>
  )
}

function describeTutorial({completed, total}: OnboardingContextValue['progress']): string {
  const {emptySubtitle, partialSubtitle, completedSubtitle} = settingsCopy.onboarding
  if (total === 0) return emptySubtitle
  return completed === total ? completedSubtitle(total) : partialSubtitle(completed, total)
}
