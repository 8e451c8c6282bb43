import {Image, Platform, StyleSheet, View} from 'react-native'
import type {AiAgent} from '@/data/types'
import {AgentAvatar} from '@/people/AgentAvatar'
import {useColors} from '@/ui/theme/ThemeProvider'

const PICTURES = {
  none: require('../../assets/images/agent-actions/agents-empty.png'),
  pair: require('../../assets/images/agent-actions/agents-pair.png'),
  many: require('../../assets/images/agent-actions/agents-many.png'),
}
// Browsers load an image when it is first rendered, which fails offline, so prefetch them all.
if (Platform.OS === 'web')
  for (const {uri} of Object.values(PICTURES) as {uri: string}[])
    Image.prefetch(uri).catch(() => {})

/**
 * Renders the icon of the agents button. Hidden from screen readers: the button has its own label.
 */
export function AgentsTopActionContent({agents}: {agents: readonly AiAgent[]}) {
  const colors = useColors()
  return (
    <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.untouchable}>
      {agents.length === 0 && (
        <Image source={PICTURES.none} style={[styles.none, {tintColor: colors.ink}]} />
      )}
      {agents.length === 1 && <AgentAvatar agent={agents[0]} size={20} />}
      {agents.length > 1 && (
        <Image
          source={agents.length === 2 ? PICTURES.pair : PICTURES.many}
          resizeMode="contain"
          style={styles.several}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  untouchable: {pointerEvents: 'none'},
  none: {width: 38, height: 38},
  several: {width: 30, height: 30},
})
