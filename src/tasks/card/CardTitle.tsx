import Bell from 'lucide-react-native/icons/bell'
import Clock from 'lucide-react-native/icons/clock'
import List from 'lucide-react-native/icons/list'
import Repeat from 'lucide-react-native/icons/repeat'
import {Pressable, View, type ViewProps} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {tasksScreenCopy} from '../copy'
import type {CardMetaItem} from './taskCardDetails'
import {useCardStyles} from './cardStyles'

const META_ICONS = {duration: Clock, reminder: Bell, repeat: Repeat, subtasks: List}

export interface CardAction {
  label: string
  run: () => void
}

interface CardTitleProps {
  title: string
  /** Only for screen readers: the checkbox shows the priority as a colour. */
  priorityLabel?: string
  meta: readonly CardMetaItem[]
  isTight: boolean
  isCompleted: boolean
  isButton: boolean
  /** Shows the title untruncated: for large text and for rows that can't be opened. */
  isUntruncated?: boolean
  disabled: boolean
  onPress: () => void
  /** The swipe actions, offered to screen readers. */
  actions: readonly CardAction[]
}

/** A task's title, with duration, reminder, recurrence and subtask count below. */
export function CardTitle({
  title,
  priorityLabel,
  meta,
  isTight,
  isCompleted,
  isButton,
  isUntruncated = false,
  disabled,
  onPress,
  actions,
}: CardTitleProps) {
  const styles = useCardStyles()
  const colors = useColors()
  const hasMeta = meta.length > 0
  const content = (
    <>
      <Text
        numberOfLines={isUntruncated ? undefined : hasMeta ? 1 : 2}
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
  const style = [styles.titleBlock, isTight && styles.tightTitleBlock]
  const spokenMeta = meta.map(({kind, text}) =>
    kind === 'subtasks' || kind === 'reminder' ? `${tasksScreenCopy[kind]}: ${text}` : text,
  )
  const spoken = [title, ...spokenMeta, priorityLabel].filter(Boolean).join(', ')
  const screenReaderActions: ViewProps = {
    accessibilityActions: actions.map(({label}) => ({name: label, label})),
    onAccessibilityAction: ({nativeEvent}) =>
      actions.find(({label}) => label === nativeEvent.actionName)?.run(),
  }
  if (!isButton) {
    return (
      <View accessible aria-label={spoken} {...screenReaderActions} style={style}>
        {content}
      </View>
    )
  }
  return (
    <Pressable
      accessibilityRole="button"
      // Screen readers read this label instead of the texts inside.
      accessibilityLabel={`${tasksScreenCopy.openTask}: ${spoken}`}
      {...screenReaderActions}
      disabled={disabled}
      onPress={onPress}
      style={style}
    >
      {content}
    </Pressable>
  )
}
