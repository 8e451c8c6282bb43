import Bell from 'lucide-react-native/icons/bell'
import Clock from 'lucide-react-native/icons/clock'
import List from 'lucide-react-native/icons/list'
import Repeat from 'lucide-react-native/icons/repeat'
import {Pressable, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {tasksScreenCopy} from '../copy'
import type {CardMetaItem} from './cardFacts'
import {useCardStyles} from './cardStyles'

const META_ICONS = {duration: Clock, reminder: Bell, repeat: Repeat, subtasks: List}

interface CardTitleProps {
  title: string
  meta: readonly CardMetaItem[]
  isTight: boolean
  isCompleted: boolean
  isButton: boolean
  disabled: boolean
  onPress: () => void
}

/** The title with what it says below: how long, when it reminds, how it repeats, its subtasks. */
export function CardTitle({
  title,
  meta,
  isTight,
  isCompleted,
  isButton,
  disabled,
  onPress,
}: CardTitleProps) {
  const styles = useCardStyles()
  const colors = useColors()
  const hasMeta = meta.length > 0
  const content = (
    <>
      <Text
        numberOfLines={hasMeta ? 1 : 2}
        style={[styles.title, isCompleted && styles.completedTitle]}
      >
        {title}
      </Text>
      {hasMeta && (
        <View style={styles.meta}>
          {meta.map(({kind, text}) => {
            const Icon = META_ICONS[kind]
            return (
              <View key={kind} style={kind === 'repeat' ? styles.repeat : styles.metaItem}>
                <Icon size={11} color={colors.muted} />
                <Text numberOfLines={1} style={styles.metaText}>
                  {text}
                </Text>
              </View>
            )
          })}
        </View>
      )}
    </>
  )
  const style = isTight ? styles.tightTitleBlock : styles.titleBlock
  if (!isButton) return <View style={style}>{content}</View>
  const spoken = meta.map(({kind, text}) =>
    kind === 'subtasks' ? `${tasksScreenCopy.subtasks}: ${text}` : text,
  )
  return (
    <Pressable
      accessibilityRole="button"
      // The label takes the place of the texts inside.
      accessibilityLabel={`${tasksScreenCopy.openTask}: ${[title, ...spoken].join(', ')}`}
      disabled={disabled}
      onPress={onPress}
      style={style}
    >
      {content}
    </Pressable>
  )
}
