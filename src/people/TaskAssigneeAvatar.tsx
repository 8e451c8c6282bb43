import UserPlus from 'lucide-react-native/icons/user-plus'
import {useState} from 'react'
import {Image, StyleSheet, View} from 'react-native'
import type {AiAgent, WorkspaceMember} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {
  type AssigneePerson,
  getInitials,
  getPersonName,
  shouldUseAgentAssigneeAddIcon,
} from './taskAssignee'

interface TaskAssigneeAvatarProps {
  user?: AssigneePerson | null
  /** Used when the person has neither a name nor an email address. */
  fallback?: string
  size?: number
}

/** A person's photo or initials. Pass the person's ID as `key`, because a failed photo is remembered. */
export function TaskAssigneeAvatar({user, fallback, size = 28}: TaskAssigneeAvatarProps) {
  const colors = useColors()
  const {t} = useTranslation()
  const [photoFailed, setPhotoFailed] = useState(false)
  const photo = user?.avatarUrl?.trim()
  const name = getPersonName(user, fallback)
  return (
    <View
      style={[
        styles.avatar,
        {width: size, height: size, borderRadius: size / 2, backgroundColor: colors.creamStrong},
      ]}
    >
      {photo && !photoFailed ? (
        <Image
          accessible
          accessibilityRole="image"
          accessibilityLabel={t('assignee.avatarOf', {name})}
          source={{uri: photo}}
          onError={() => setPhotoFailed(true)}
          style={styles.photo}
        />
      ) : (
        <Text
          maxFontSizeMultiplier={1}
          style={[styles.initials, {fontSize: size >= 30 ? 11 : 10, color: colors.ink}]}
        >
          {getInitials(name)}
        </Text>
      )}
    </View>
  )
}

interface TaskAssigneeAddIconProps {
  members: readonly WorkspaceMember[]
  agents?: readonly AiAgent[]
  currentUserId?: string | null
  color?: string
  size?: number
  strokeWidth?: number
  testID?: string
}

/** Icon of an unassigned task. */
export function TaskAssigneeAddIcon({
  members,
  agents,
  currentUserId,
  color,
  size = 16,
  strokeWidth = 1.9,
  testID,
}: TaskAssigneeAddIconProps) {
  const colors = useColors()
  return (
    <View
      testID={testID}
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={styles.container}
    >
      {shouldUseAgentAssigneeAddIcon({agents, currentUserId, members}) ? (
        <Image
          testID={testID && `${testID}-agent-artwork`}
          source={require('../../assets/images/agent-actions/agents-empty.png')}
          resizeMode="contain"
          tintColor={colors.ink}
          style={styles.agents}
        />
      ) : (
        <UserPlus
          testID={testID && `${testID}-human-icon`}
          size={size}
          color={color ?? colors.muted}
          strokeWidth={strokeWidth}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  avatar: {alignItems: 'center', justifyContent: 'center', overflow: 'hidden'},
  photo: {width: '100%', height: '100%'},
  initials: {fontWeight: '600'},
  container: {pointerEvents: 'none'},
  agents: {width: 35, height: 35, transform: [{translateY: -1}]},
})
