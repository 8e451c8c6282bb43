import Check from 'lucide-react-native/icons/check'
import {StyleSheet, View} from 'react-native'
import type {Task} from '@/data/types'
import {miscCopy} from '@/i18n/miscCopy'
import {StateMessage} from '@/ui/kit/StateMessage'
import {TandeoOrbLoader} from '@/ui/loaders/TandeoOrbLoader'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {getTaskHelpPhase, getTaskHelpTone, type TaskHelpStatus} from '../taskHelpStatus'

/** Shows the task that the help is for. */
export function ContextCard({task}: {task: Pick<Task, 'title'>}) {
  const styles = useThemedStyles(progressStyles)
  return (
    <View testID="task-help-parent-context" style={styles.context}>
      <TruncatedText numberOfLines={2} style={styles.taskTitle}>
        {task.title}
      </TruncatedText>
    </View>
  )
}

const PHASES = ['CLARIFICATION', 'PREPARATION', 'RESULT']

export function HelpRail({status}: {status: TaskHelpStatus}) {
  const styles = useThemedStyles(progressStyles)
  const {phases, statuses} = miscCopy.helpTask
  const current = PHASES.indexOf(getTaskHelpPhase(status))
  const isBroken = getTaskHelpTone(status) === 'failure'
  const isDone = (phase: number) => !isBroken && phase < current
  const lineBefore = (phase: number) =>
    phase === current || isDone(phase) ? styles.lineReached : styles.line
  return (
    <View testID="task-help-phase-rail" style={styles.rail}>
      <View style={styles.phases}>
        {phases.map((label, phase) => (
          <View
            key={label}
            aria-current={phase === current ? 'step' : undefined}
            style={styles.phase}
          >
            <View style={styles.track}>
              <View style={phase === 0 ? styles.noLine : lineBefore(phase)} />
              <PhaseMark
                look={isDone(phase) ? 'done' : phase !== current ? 'ahead' : 'current'}
                isMuted={isBroken}
              />
              <View style={phase === phases.length - 1 ? styles.noLine : lineBefore(phase + 1)} />
            </View>
            <Text style={[styles.label, phase === current && !isBroken && styles.currentLabel]}>
              {label}
            </Text>
          </View>
        ))}
      </View>
      <Text
        aria-live="polite"
        testID="task-help-status"
        style={[styles.status, status === 'FAILED' && styles.failed]}
      >
        {statuses[status]}
      </Text>
    </View>
  )
}

interface PhaseMarkProps {
  look: 'done' | 'current' | 'ahead'
  isMuted: boolean
}

function PhaseMark({look, isMuted}: PhaseMarkProps) {
  const styles = useThemedStyles(progressStyles)
  const colors = useColors()
  if (look === 'done') {
    return (
      <View style={[styles.mark, styles.disc]}>
        <Check size={12} color={colors.surface} strokeWidth={3} />
      </View>
    )
  }
  if (look === 'ahead') return <View style={styles.mark} />
  const color = isMuted ? colors.muted : colors.amber
  return (
    <View style={[styles.mark, {borderColor: color}]}>
      <View style={[styles.core, {backgroundColor: color}]} />
    </View>
  )
}

export const Loading = ({status, message}: {status: TaskHelpStatus; message: string | null}) => (
  <StateMessage
    testID="task-help-loading"
    picture={<TandeoOrbLoader size={64} accessible={false} />}
    title={miscCopy.helpTask.statuses[status]}
    text={message}
    style={{paddingVertical: 20, alignSelf: 'center', maxWidth: 270}}
  />
)

const progressStyles = (colors: ThemePalette) => {
  const line = {flex: 1, height: 1.5}
  return StyleSheet.create({
    context: {
      paddingHorizontal: 14,
      paddingVertical: 12,
      borderRadius: radii.lg,
      backgroundColor: colors.amberSoft,
    },
    taskTitle: {fontSize: 15, lineHeight: 21, fontWeight: '600', color: colors.ink},

    rail: {gap: 12},
    phases: {flexDirection: 'row'},
    phase: {flex: 1, minWidth: 0, alignItems: 'center', gap: 6},
    track: {width: '100%', flexDirection: 'row', alignItems: 'center', gap: 6},
    line: {...line, backgroundColor: colors.border},
    lineReached: {...line, backgroundColor: colors.amber},
    noLine: line,
    mark: {
      width: 20,
      height: 20,
      borderRadius: 10,
      borderWidth: 1.5,
      borderColor: colors.border,
      alignItems: 'center',
      justifyContent: 'center',
    },
    disc: {borderColor: colors.amber, backgroundColor: colors.amber},
    core: {width: 7, height: 7, borderRadius: 4},
    label: {fontSize: 12, lineHeight: 16, textAlign: 'center', color: colors.muted},
    currentLabel: {fontWeight: '600', color: colors.amber},
    status: {
      fontSize: 14,
      lineHeight: 19,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.amber,
    },
    failed: {color: colors.rose},
  })
}
