/*
 * Draws a strip on a task card for an agent's run and opens the run sheet when pressed. The run
 * comes from the store or, until it is there, from the task itself. Nothing is drawn if there is
 * no run or isRunShown rejects it.
 */
import {use, useEffect} from 'react'
import {View} from 'react-native'
import {AgentExecutionFooter} from '@/agents/runs/RunProgressFooter'
import {useDataSelector} from '@/data/context'
import {isRunShown, getFallbackTaskRun} from './taskCardDetails'
import {TaskCardOverlayContext} from './taskCardOverlays'
import type {TaskListCardProps} from './cardProps'
import {useCardStyles} from './cardStyles'
import {CardRunSheet} from './lazyCardOverlays'

/** Shows the progress of an agent's run on the task. */
export function AgentRunStrip({runId, card}: {runId: string; card: TaskListCardProps}) {
  const styles = useCardStyles()
  // The `!` relies on a provider of this context above the strip.
  const overlays = use(TaskCardOverlayContext)!
  const storedRun = useDataSelector(data => data.taskRunsById[runId])
  const hydrateTaskRun = useDataSelector(data => data.hydrateTaskRun)
  // A failed load is ignored, which leaves the fallback from the task on display.
  useEffect(() => {
    // Until the run is loaded, the strip shows the summary in the task.
    if (overlays.isNewRun(runId)) hydrateTaskRun(runId).catch(() => {})
  }, [overlays, runId, hydrateTaskRun])

  const run = storedRun ?? getFallbackTaskRun(card.task)
  if (!run || !isRunShown(run)) return null
  return (
    <View style={styles.strip}>
      <AgentExecutionFooter run={run} onPress={() => overlays.open(CardRunSheet, card)} />
    </View>
  )
}
