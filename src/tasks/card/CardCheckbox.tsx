import Check from 'lucide-react-native/icons/check'
import {Pressable, View} from 'react-native'
import type {Task, TaskPriority} from '@/data/types'
import {CompletionBurst} from '@/ui/CompletionBurst'
import {useColors, useTaskCompletionColors} from '@/ui/theme/ThemeProvider'
import {TASK_CARD_PRIORITY_COLORS} from '../constants'
import {tasksScreenCopy} from '../copy'
import {useCardStyles} from './cardStyles'

const priorityColor = (priority: TaskPriority | undefined) =>
  priority && priority !== 'none' ? TASK_CARD_PRIORITY_COLORS[priority] : undefined

interface CardCheckProps {
  task: Task
  /** Suggestions have a square checkbox. */
  isSquare: boolean
  isCompleted: boolean
  isCompleting: boolean
  disabled: boolean
  onPress: () => void
  onCompletionEnd: () => void
}

export function CardCheckbox({
  task,
  isSquare,
  isCompleted,
  isCompleting,
  disabled,
  onPress,
  onCompletionEnd,
}: CardCheckProps) {
  const styles = useCardStyles()
  const completion = useTaskCompletionColors()
  const colors = useColors()
  const color = priorityColor(task.priority)
  const isFilled = isCompleted || isCompleting
  const accent = isSquare ? (color ?? colors.ink) : completion.accent
  const look = isFilled
    ? {borderColor: accent, backgroundColor: accent}
    : isSquare
      ? {borderColor: accent}
      : color !== undefined && {borderColor: color, backgroundColor: `${color}20`}
  const label = isCompleted ? tasksScreenCopy.returnTask : tasksScreenCopy.completeTask
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={`${label}: ${task.title}`}
      aria-checked={isFilled}
      disabled={disabled}
      onPress={onPress}
      style={styles.check}
    >
      <View style={[styles.circle, isSquare && styles.box, look]}>
        {isCompleted && (
          <Check size={12} strokeWidth={3} color={isSquare ? colors.surface : completion.check} />
        )}
        {isCompleting && <CompletionBurst key={task.id} onEnd={onCompletionEnd} />}
      </View>
    </Pressable>
  )
}

interface SuggestionCheckProps {
  task: Task
  isSelected: boolean
  onToggle: () => void
}

/** Selects or excludes a suggested task. */
export function SuggestionCheckbox({task, isSelected, onToggle}: SuggestionCheckProps) {
  const styles = useCardStyles()
  const colors = useColors()
  const color = priorityColor(task.priority) ?? colors.ink
  const {excludeSuggestion, selectSuggestion} = tasksScreenCopy
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={(isSelected ? excludeSuggestion : selectSuggestion)(task.title)}
      aria-checked={isSelected}
      onPress={() => onToggle()}
      style={styles.check}
    >
      <View
        style={[
          styles.circle,
          styles.box,
          {borderColor: color},
          isSelected && {backgroundColor: color},
        ]}
      >
        {isSelected && <Check size={12} color={colors.surface} strokeWidth={3} />}
      </View>
    </Pressable>
  )
}
