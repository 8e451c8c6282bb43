/*
 * Shows folding chevrons, a row with swipe actions and a task checkbox with its completion
 * animation. The three parts have separate states and don't affect each other. The checkbox goes
 * through a middle state: a press starts the animation, and only the animation's end marks the
 * task as done. Unchecking skips the animation.
 */
import Check from 'lucide-react-native/icons/check'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {Card} from '@/ui/kit/Card'
import {AnimatedChevron} from '@/ui/kit/AnimatedChevron'
import {SwipeableRow} from '@/ui/rows/SwipeableRow'
import {TaskCompletionAnimation} from '@/ui/TaskCompletionAnimation'
import {Text} from '@/ui/Text'
import {useColors, useTaskCompletionColors} from '@/ui/theme/ThemeProvider'
import {shouldAnimateTaskCompletion} from '@/ui/theme/taskCompletion'

export function TasksSection() {
  const colors = useColors()
  const completion = useTaskCompletionColors()
  // Drives both chevrons and the label, so the default angles can be compared with the explicit 0
  // to 180 degrees.
  const [expanded, setExpanded] = useState(true)
  // Stays false while the animation runs, so the filled box and the check mark appear only after
  // it.
  const [done, setDone] = useState(false)
  // Mounts the animation and disables the checkbox, so a second press can't change the state
  // halfway.
  const [completing, setCompleting] = useState(false)
  const [last, setLast] = useState('Swipe me either way')
  // The theme helper decides from the current state whether to animate. If it says no, the task
  // simply becomes not done.
  const toggle = () => (shouldAnimateTaskCompletion(done) ? setCompleting(true) : setDone(false))
  return (
    <View>
      <Pressable
        accessibilityRole="button"
        aria-expanded={expanded}
        style={styles.row}
        onPress={() => setExpanded(!expanded)}
      >
        <AnimatedChevron expanded={expanded} />
        <AnimatedChevron expanded={expanded} collapsedDeg={0} expandedDeg={180} size={24} />
        <Text style={{color: colors.ink}}>{expanded ? 'Open' : 'Folded'}</Text>
      </Pressable>

      <SwipeableRow
        leftActions={[
          {label: 'Done', icon: 'checkmark', tone: 'green', onPress: () => setLast('Done')},
        ]}
        rightActions={[
          {label: 'Move', icon: 'folder-outline', tone: 'blue', onPress: () => setLast('Moved')},
          {label: 'Later', icon: 'time-outline', tone: 'amber', onPress: () => setLast('Later')},
          {label: 'Delete', icon: 'trash-outline', tone: 'rose', onPress: () => setLast('Deleted')},
        ]}
      >
        <Card>
          <Text style={{color: colors.text}}>{last}</Text>
        </Card>
      </SwipeableRow>

      <Pressable
        role="checkbox"
        aria-checked={done}
        aria-label="Buy milk"
        disabled={completing}
        style={styles.row}
        onPress={toggle}
      >
        <View
          style={[
            styles.box,
            {borderColor: colors.border},
            done && {backgroundColor: completion.accent, borderColor: completion.accent},
          ]}
        >
          {done && <Check size={16} strokeWidth={3} color={completion.check} />}
          {completing && (
            <TaskCompletionAnimation
              size={24}
              onComplete={() => {
                // Both updates are made in one callback and rendered together, so the animation
                // gives way to the check mark without an empty box in between. Leaving out the
                // second would keep the row disabled.
                setDone(true)
                setCompleting(false)
              }}
            />
          )}
        </View>
        <Text style={{color: done ? completion.completedTitle : colors.ink}}>Buy milk</Text>
      </Pressable>
    </View>
  )
}

/**
 * The box is a circle, as its radius is half of its 24 points. The animation gets the same size
 * and so covers it exactly.
 */
const styles = StyleSheet.create({
  row: {flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48},
  box: {
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    borderWidth: 1.5,
  },
})
