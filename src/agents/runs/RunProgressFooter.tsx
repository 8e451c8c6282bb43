/*
 * Draws the one-line progress strip for two kinds of run, an agent's run and a task-help run.
 * AgentExecutionFooter and HelpExecutionFooter each turn their own status into the same plain
 * props, and RunProgressFooter lays these out as a label with a RunTrack next to it. The tone
 * decides whether the run is over, which stops the pulse, and whether the track ends in a check
 * mark. Each mounted strip owns one animated value: usePulse drives it and RunTrack applies it as
 * the scale of the current node.
 */
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import {useEffect, useState} from 'react'
import {Animated, Platform, Pressable, StyleSheet, View} from 'react-native'
import type {TaskRun} from '@/data/model/aiTypes'
import type {Task} from '@/data/types'
import {taskHelpStatusCopy} from '@/i18n/miscCopy/helpRun'
import {assignmentCopy} from '@/people/assignmentCopy'
import {useReduceMotion} from '@/ui/loaders/useReduceMotion'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {
  getTaskHelpFooterLabel,
  getTaskHelpStage,
  getTaskHelpVisualColors,
  normalizeTaskHelpStatus,
  TASK_HELP_STAGE_COUNT,
} from '../taskHelp/taskHelpStatus'
import {RunTrack} from './RunTrack'
import {
  getTaskRunLabel,
  getTaskRunStage,
  getTaskRunVisualColors,
  isTaskRunCancelling,
  type RunTone,
  TASK_RUN_STAGE_COUNT,
} from './taskRunPresentation'

interface RunProgressFooterProps {
  label: string
  /** Colour of the label and the current stage. */
  accent: string
  /** Colour of the completed stages. */
  progressAccent: string
  /**
   * Colour of the chevron, which is shown only with onPress. Falls back to the theme's faint
   * colour.
   */
  affordanceColor?: string
  tone: RunTone
  /** Index of the current stage. */
  stage: number
  stageCount: number
  /** A new key restarts the pulse animation. */
  pulseKey: string
  accessibilityLabel: string
  /** If not set, the strip isn't a button. */
  onPress?: () => void
}

/** The strip below a task that shows the progress of a run and opens it. */
export function RunProgressFooter({
  label,
  accent,
  progressAccent,
  affordanceColor,
  tone,
  stage,
  stageCount,
  pulseKey,
  accessibilityLabel,
  onPress,
}: RunProgressFooterProps) {
  const {faint} = useColors()
  // The tone 'attention' doesn't count as over, so a run that waits for the user keeps pulsing.
  const isOver = tone === 'completed' || tone === 'failure'
  const scale = usePulse(pulseKey, !isOver)
  const isLarge = useLargeText()
  return (
    <Pressable
      accessibilityRole={onPress ? 'button' : 'text'}
      accessibilityLabel={onPress ? accessibilityLabel : label}
      disabled={!onPress}
      hitSlop={{top: 6, bottom: 6, left: 4, right: 4}}
      onPress={onPress}
      style={({pressed}) => [styles.strip, isLarge && styles.largeStrip, pressed && styles.pressed]}
    >
      <View style={[styles.words, isLarge && styles.largeWords]}>
        <Text numberOfLines={isLarge ? 2 : 1} style={[styles.label, {color: accent}]}>
          {label}
        </Text>
        {onPress && <ChevronRight size={12} color={affordanceColor ?? faint} />}
      </View>
      <RunTrack
        stage={stage}
        stageCount={stageCount}
        completed={tone === 'completed'}
        accent={accent}
        progressAccent={progressAccent}
        scale={scale}
      />
    </Pressable>
  )
}

/**
 * React Native's native animation driver doesn't exist on the web, where JavaScript has to run the
 * animation.
 */
const useNativeDriver = Platform.OS !== 'web'

/** Returns a scale that pulses while active, unless the system asks for reduced motion. */
function usePulse(key: string, active: boolean) {
  // The initializer runs once, so the same value survives all renders and a running loop keeps its
  // target.
  const [scale] = useState(() => new Animated.Value(1))
  // The hook stands first in the condition: after `active &&` it would be skipped for finished
  // runs, which breaks React's rule that hooks run on every render.
  const moves = !useReduceMotion() && active
  useEffect(() => {
    if (!moves) return
    const to = (toValue: number) =>
      Animated.timing(scale, {toValue, duration: 700, useNativeDriver, isInteraction: false})
    // One cycle takes 1.4 seconds, 700 ms up to 1.16 and 700 ms back. It ends at 1, where the next
    // one starts, so the loop has no jump.
    const pulse = Animated.loop(Animated.sequence([to(1.16), to(1)]))
    pulse.start()
    // Stopping leaves the scale wherever it was, for example at 1.1. Without the reset, the node
    // of a run that has just failed would stay enlarged.
    return () => {
      pulse.stop()
      scale.setValue(1)
    }
  }, [scale, key, moves])
  return scale
}

interface AgentExecutionFooterProps {
  run: TaskRun
  onPress?: () => void
}

/** The progress strip of an agent's run. */
export function AgentExecutionFooter({run, onPress}: AgentExecutionFooterProps) {
  // A requested cancellation changes only the look. A run that is still WORKING then gets the
  // failure colours and stops pulsing, while its label and stage still come from its real status.
  const look = getTaskRunVisualColors(isTaskRunCancelling(run) ? 'CANCEL_REQUESTED' : run.status)
  const label = getTaskRunLabel(run)
  return (
    <RunProgressFooter
      label={label}
      accent={look.status}
      progressAccent={look.progress}
      tone={look.tone}
      stage={getTaskRunStage(run)}
      stageCount={TASK_RUN_STAGE_COUNT}
      pulseKey={`${run.id}:${run.sequence}`}
      accessibilityLabel={assignmentCopy.openDetails(label)}
      onPress={onPress}
    />
  )
}

interface HelpExecutionFooterProps {
  task: Pick<Task, 'helpRun'>
  onPress: (helpRunId: string) => void
}

/** The progress strip of a task-help run, if the task has one. */
export function HelpExecutionFooter({task: {helpRun}, onPress}: HelpExecutionFooterProps) {
  // Without an id there is nothing that onPress could open, so a run lacking one is treated like
  // no run.
  if (!helpRun?.id) return null
  const {id, publicMessage, revision} = helpRun
  // The tone, the label and the stage are all looked up by the normalized status, so the service's
  // raw word must not get past this line.
  const status = normalizeTaskHelpStatus(helpRun.status)
  const look = getTaskHelpVisualColors(status)
  const label = getTaskHelpFooterLabel(status, publicMessage)
  return (
    <RunProgressFooter
      label={label}
      accent={look.status}
      progressAccent={look.progress}
      tone={look.tone}
      stage={getTaskHelpStage(status)}
      stageCount={TASK_HELP_STAGE_COUNT}
      pulseKey={`${id}:${revision}`}
      accessibilityLabel={taskHelpStatusCopy.openRun(label)}
      onPress={() => onPress(id)}
    />
  )
}

const styles = StyleSheet.create({
  strip: {minHeight: 38, flexDirection: 'row', alignItems: 'center', gap: 12},
  // With large text, the track wraps below the label.
  largeStrip: {flexWrap: 'wrap', paddingVertical: 8, rowGap: 6},
  largeWords: {flexBasis: '80%'},
  pressed: {opacity: 0.72},
  words: {flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 3},
  label: {flexShrink: 1, fontSize: 12, fontWeight: '500'},
})
