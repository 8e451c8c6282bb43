import ChevronRight from 'lucide-react-native/icons/chevron-right'
import {useEffect, useState} from 'react'
import {Animated, Pressable, StyleSheet, View} from 'react-native'
import type {AiAgent} from '@/data/types'
import {AgentAvatar} from '@/people/AgentAvatar'
import {TruncatedText} from '@/ui/TruncatedText'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {agentsCopy} from './copy'

export const getAgentDescription = ({description}: Pick<AiAgent, 'description'>): string =>
  description?.trim() ?? ''

interface AgentRowProps {
  agent: AiAgent
  /** Highlights the row for a moment. */
  highlighted: boolean
  onPress: (agent: AiAgent) => void
}

export const AGENT_ROW_HEIGHT = 88

export function AgentRow({agent, highlighted, onPress}: AgentRowProps) {
  const themed = useThemedStyles(rowStyles)
  const colors = useColors()
  const level = useHighlight(highlighted)
  const between = (plain: string, lit: string) =>
    level.interpolate({inputRange: [0, 1], outputRange: [plain, lit]})
  const description = getAgentDescription(agent)
  return (
    <Animated.View
      style={[
        styles.card,
        {
          backgroundColor: between(colors.surface, colors.amberSoft),
          borderColor: between(colors.border, colors.amber),
        },
      ]}
    >
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={agentsCopy.open(agent.name)}
        onPress={() => onPress(agent)}
        style={({pressed}) => [styles.row, pressed && styles.pressed]}
      >
        <AgentAvatar agent={agent} size={54} />
        <View style={styles.words}>
          <TruncatedText numberOfLines={1} style={themed.name}>
            {agent.name}
          </TruncatedText>
          {description !== '' && (
            <TruncatedText numberOfLines={2} style={themed.description}>
              {description}
            </TruncatedText>
          )}
        </View>
        <ChevronRight size={18} color={colors.muted} />
      </Pressable>
    </Animated.View>
  )
}

/** Returns an animated value that is 1 for a moment and then fades to 0. */
function useHighlight(highlighted: boolean) {
  const [level] = useState(() => new Animated.Value(highlighted ? 1 : 0))
  useEffect(() => {
    level.setValue(highlighted ? 1 : 0)
    if (!highlighted) return
    const fade = Animated.sequence([
      Animated.delay(1100),
      Animated.timing(level, {toValue: 0, duration: 420, useNativeDriver: false}),
    ])
    fade.start()
    return () => fade.stop()
  }, [level, highlighted])
  return level
}

const styles = StyleSheet.create({
  card: {borderRadius: radii.xl, borderWidth: 1},
  row: {
    minHeight: AGENT_ROW_HEIGHT - 2,
    paddingHorizontal: 14,
    paddingVertical: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
  },
  pressed: {opacity: 0.72},
  words: {flex: 1, minWidth: 0},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    name: {fontSize: 16, lineHeight: 21, fontWeight: '600', color: colors.ink},
    description: {marginTop: 2, fontSize: 13, lineHeight: 18, color: colors.muted},
  })
