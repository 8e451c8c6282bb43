/*
 * Shows an agent's run in two forms: RunTimeline lists the stages with their texts, and RunStrip
 * puts a label and a RunTrack in one line. Both derive everything from the run on each render and
 * keep no state. In the timeline, getStageState compares a row with the run's detail stage, and
 * the result picks the marker, the line below it, the weight of the title and whether the row
 * shows the run's own label. The strip uses getTaskRunStage instead, whose highest value, 4, is
 * the last of the track's five nodes.
 */
import Check from 'lucide-react-native/icons/check'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import {StyleSheet, View} from 'react-native'
import type {TaskRun} from '@/data/model/aiTypes'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {taskRunCopy} from './copy'
import {RunTrack} from './RunTrack'
import {
  getTaskRunDetailStage,
  getTaskRunLabel,
  getTaskRunStage,
  getTaskRunTone,
  getTaskRunVisualColors,
  TASK_RUN_STAGE_COUNT,
} from './taskRunPresentation'

/**
 * At most one row is 'current' or 'failed'. A completed run has neither, because its rows are
 * 'reached'.
 */
type StageState = 'reached' | 'current' | 'failed' | 'ahead'

/**
 * A WORKING run is at stage 2: rows 0 and 1 are reached, row 2 is current and the rest lie ahead.
 * A run that FAILED after REVIEWING has reached rows 0 to 2 and shows row 3 as failed.
 */
function getStageState(run: TaskRun, row: number): StageState {
  const stage = getTaskRunDetailStage(run)
  const tone = getTaskRunTone(run.status)
  // This must come before the comparison below. A completed run is at row 5, which would otherwise
  // be marked as still current.
  if (tone === 'completed') return row <= stage ? 'reached' : 'ahead'
  if (row === stage) return tone === 'failure' ? 'failed' : 'current'
  return row < stage ? 'reached' : 'ahead'
}

/** Lists all stages of an agent's run and highlights the current one. */
export function RunTimeline({run}: {run: TaskRun}) {
  const styles = useThemedStyles(stageStyles)
  // The position of an entry is its stage number, so the order of these texts has to match the
  // numbers that getTaskRunDetailStage returns.
  const {stages} = taskRunCopy
  return (
    <View>
      {stages.map(({title, description}, row) => {
        const state = getStageState(run, row)
        // A failed row is highlighted like a current one, since it is where the run stopped. Both
        // show the run's label in place of the general description.
        const isCurrent = state === 'current' || state === 'failed'
        // The title serves as the key, so no two stages may have the same title.
        return (
          <View key={title} aria-current={isCurrent ? 'step' : undefined} style={styles.row}>
            <View style={styles.markers}>
              <Marker state={state} />
              {row < stages.length - 1 && (
                <View style={[styles.line, state === 'reached' && styles.lineReached]} />
              )}
            </View>
            <View style={styles.words}>
              <Text style={[styles.title, isCurrent && styles.titleCurrent]}>{title}</Text>
              <Text style={styles.detail}>{isCurrent ? getTaskRunLabel(run) : description}</Text>
            </View>
          </View>
        )
      })}
    </View>
  )
}

/**
 * Each form is 20 points high: the icon, the circle, and the disc with 18 plus a margin of 1 above
 * and below. A row therefore doesn't shift when its state changes.
 */
function Marker({state}: {state: StageState}) {
  const styles = useThemedStyles(stageStyles)
  const colors = useColors()
  if (state === 'failed') return <TriangleAlert size={20} color={colors.rose} />
  if (state === 'reached') {
    return (
      <View style={styles.disc}>
        <Check size={12} color={colors.surface} strokeWidth={3} />
      </View>
    )
  }
  // A stage that lies ahead is an empty circle. The current one gets a stronger ring and a dot
  // inside.
  return (
    <View style={[styles.circle, state === 'current' && styles.ring]}>
      {state === 'current' && <View style={styles.core} />}
    </View>
  )
}

/** Shows the progress in one line, while the run waits for the user. */
export function RunStrip({run}: {run: TaskRun}) {
  const styles = useThemedStyles(stageStyles)
  // The track below gets no scale and is never marked as completed, so it shows a current node
  // that doesn't pulse.
  const look = getTaskRunVisualColors(run.status)
  const isLarge = useLargeText()
  return (
    <View style={[styles.strip, isLarge && styles.largeStrip]}>
      <Text
        numberOfLines={isLarge ? 2 : 1}
        style={[styles.label, isLarge && styles.largeLabel, {color: look.status}]}
      >
        {getTaskRunLabel(run)}
      </Text>
      <RunTrack
        stage={getTaskRunStage(run)}
        stageCount={TASK_RUN_STAGE_COUNT}
        completed={false}
        accent={look.current}
        progressAccent={look.progress}
      />
    </View>
  )
}

/**
 * The connecting line has flex 1 and fills what the marker leaves of the row's height, so it grows
 * along when a description wraps.
 */
const stageStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {minHeight: 58, flexDirection: 'row', gap: 12},
    markers: {width: 20, alignItems: 'center', gap: 4},
    line: {flex: 1, width: 1, marginBottom: 4, backgroundColor: colors.border},
    lineReached: {backgroundColor: colors.blueSoft},
    disc: {
      width: 18,
      height: 18,
      marginVertical: 1,
      borderRadius: 9,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.blue,
    },
    circle: {
      width: 20,
      height: 20,
      borderRadius: 10,
      borderWidth: 1,
      borderColor: colors.border,
      alignItems: 'center',
      justifyContent: 'center',
    },
    ring: {borderWidth: 1.5, borderColor: colors.blue, backgroundColor: colors.surface},
    core: {width: 6, height: 6, borderRadius: 3, backgroundColor: colors.blue},
    words: {flex: 1, minWidth: 0, paddingBottom: 12},
    title: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    titleCurrent: {fontWeight: '600'},
    detail: {marginTop: 1, fontSize: 13, lineHeight: 18, color: colors.muted},

    strip: {
      minHeight: 38,
      paddingHorizontal: 12,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
    },
    label: {flex: 1, minWidth: 0, fontSize: 12, fontWeight: '600'},
    // With large text, the track wraps below the label.
    largeStrip: {flexWrap: 'wrap', paddingVertical: 8, rowGap: 6},
    largeLabel: {flexBasis: '80%'},
  })
