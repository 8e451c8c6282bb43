import {use, useEffect} from 'react'
import {View} from 'react-native'
import {AgentExecutionFooter} from '@/agents/runs/RunProgressFooter'
import {useDataSelector} from '@/data/context'
import {isRunShown, getFallbackTaskRun} from './taskCardDetails'
import {TaskCardOverlayContext} from './taskCardOverlays'
import type {TaskListCardProps} from './cardProps'
import {useCardStyles} from './cardStyles'
import {CardRunSheet} from './lazyCardOverlays'

/** How far an agent has got with the task. */
export function AgentRunStrip({runId, card}: {runId: string; card: TaskListCardProps}) {
  const styles = useCardStyles()
  const host = use(TaskCardOverlayContext)!
  const storedRun = useDataSelector(data => data.taskRunsById[runId])
  const hydrateTaskRun = useDataSelector(data => data.hydrateTaskRun)
  useEffect(() => {
    // Until it is there, the strip shows what the task knows of it.
    if (host.isNewRun(runId)) hydrateTaskRun(runId).catch(() => {})
  }, [host, runId, hydrateTaskRun])

  const run = storedRun ?? getFallbackTaskRun(card.task)
  if (!run || !isRunShown(run)) return null
  return (
    <View style={styles.strip}>
      <AgentExecutionFooter run={run} onPress={() => host.open(CardRunSheet, card)} />
    </View>
  )
}
