import {useState} from 'react'
import {Image, type ImageSourcePropType, StyleSheet, View} from 'react-native'
import {getAgentAvatarKey} from '@/data/ai/avatarKeys'
import type {AiAgent} from '@/data/types'

/** Written out, because Metro only bundles images with literal paths. */
export const AGENT_AVATAR_SOURCES: Readonly<Record<string, ImageSourcePropType>> = {
  'tandeo-agent-avatar-01': require('../../assets/images/agent-avatars/tandeo-agent-avatar-01.png'),
  'tandeo-agent-avatar-02': require('../../assets/images/agent-avatars/tandeo-agent-avatar-02.png'),
  'tandeo-agent-avatar-03': require('../../assets/images/agent-avatars/tandeo-agent-avatar-03.png'),
  'tandeo-agent-avatar-04': require('../../assets/images/agent-avatars/tandeo-agent-avatar-04.png'),
  'tandeo-agent-avatar-05': require('../../assets/images/agent-avatars/tandeo-agent-avatar-05.png'),
  'tandeo-agent-avatar-06': require('../../assets/images/agent-avatars/tandeo-agent-avatar-06.png'),
  'tandeo-agent-avatar-07': require('../../assets/images/agent-avatars/tandeo-agent-avatar-07.png'),
  'tandeo-agent-avatar-08': require('../../assets/images/agent-avatars/tandeo-agent-avatar-08.png'),
  'tandeo-agent-avatar-09': require('../../assets/images/agent-avatars/tandeo-agent-avatar-09.png'),
  'tandeo-agent-avatar-10': require('../../assets/images/agent-avatars/tandeo-agent-avatar-10.png'),
  'tandeo-agent-avatar-11': require('../../assets/images/agent-avatars/tandeo-agent-avatar-11.png'),
  'tandeo-agent-avatar-12': require('../../assets/images/agent-avatars/tandeo-agent-avatar-12.png'),
  'tandeo-agent-avatar-13': require('../../assets/images/agent-avatars/tandeo-agent-avatar-13.png'),
  'tandeo-agent-avatar-14': require('../../assets/images/agent-avatars/tandeo-agent-avatar-14.png'),
  'tandeo-agent-avatar-15': require('../../assets/images/agent-avatars/tandeo-agent-avatar-15.png'),
  'tandeo-agent-avatar-16': require('../../assets/images/agent-avatars/tandeo-agent-avatar-16.png'),
  'tandeo-agent-avatar-17': require('../../assets/images/agent-avatars/tandeo-agent-avatar-17.png'),
  'tandeo-agent-avatar-18': require('../../assets/images/agent-avatars/tandeo-agent-avatar-18.png'),
  'tandeo-agent-avatar-19': require('../../assets/images/agent-avatars/tandeo-agent-avatar-19.png'),
  'tandeo-agent-avatar-20': require('../../assets/images/agent-avatars/tandeo-agent-avatar-20.png'),
  'tandeo-agent-avatar-21': require('../../assets/images/agent-avatars/tandeo-agent-avatar-21.png'),
}

/** The agent, or the part of it that a note stores as its author. */
type AvatarAgent = Partial<Pick<AiAgent, 'id' | 'name' | 'avatar' | 'avatarUrl'>>

interface AgentAvatarProps {
  agent?: AvatarAgent | null
  /** Avatar key or URL that overrides the agent's own. */
  avatar?: string | null
  name?: string
  size?: number
}

const isImageUrl = (value: string | null) => value !== null && /^(?:https?|data):/.test(value)

export function AgentAvatar({agent, avatar, name, size = 52}: AgentAvatarProps) {
  const value = avatar ?? agent?.avatar ?? agent?.avatarUrl ?? null
  const url = isImageUrl(value) ? value : null
  // Derived from the ID first, so that an agent has the same picture everywhere.
  const key = getAgentAvatarKey(value, agent?.id ?? name ?? agent?.name ?? value ?? 'agent')

  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  const source = url !== null && url !== failedUrl ? {uri: url} : AGENT_AVATAR_SOURCES[key]
  return (
    <View
      accessible
      accessibilityRole="image"
      accessibilityLabel={name || agent?.name || 'Agent'}
      testID={`agent-avatar-${key}`}
      style={[styles.circle, {width: size, height: size, borderRadius: size / 2}]}
    >
      <Image
        testID={`avatar-image-${key}`}
        source={source}
        resizeMode="contain"
        onError={() => setFailedUrl(url)}
        style={styles.picture}
      />
    </View>
  )
}

/** Avatar of an agent that a task is assigned to. */
export const AgentAssigneeAvatar = ({
  agent,
  size = 28,
}: {
  agent?: AvatarAgent | null
  size?: number
}) => (
  <View testID="agent-assignee-avatar" style={[styles.assignee, {width: size, height: size}]}>
    <AgentAvatar agent={agent} size={size} />
  </View>
)

const styles = StyleSheet.create({
  circle: {overflow: 'hidden'},
  picture: {width: '100%', height: '100%'},
  assignee: {alignItems: 'center', justifyContent: 'center'},
})
