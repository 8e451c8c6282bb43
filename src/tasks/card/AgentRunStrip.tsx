import {use, useEffect} from 'react'
import {View} from 'react-native'
import {AgentExecutionFooter} from '@/agents/runs/RunProgressFooter'
import {useDataSelector} from '@/data/context'
import {isRunShown, summarizedRun} from './cardFacts'
import {CardHostContext} from './cardHost'
import type {TaskListCardProps} from './cardProps'
import {useCardStyles} from './cardStyles'
import {CardRunSheet} from './layers'

/** How far an agent has got with the task. */
export function AgentRunStrip({runId, card}: {runId: string; card: TaskListCardProps}) {
  const styles = useCardStyles()
  const host = use(CardHostContext)!
  const storedRun = useDataSelector(data => data.taskRunsById[runId])
  const hydrateTaskRun = useDataSelector(data => data.hydrateTaskRun)
  useEffect(() => {
    // Until it is there, the strip shows what the task knows of it.
    if (host.isNewRun(runId)) hydrateTaskRun(runId).catch(() => {})
  }, [host, runId, hydrateTaskRun])

  const run = storedRun ?? summarizedRun(card.task)
  if (!run || !isRunShown(run)) return null
  return (
    <View style={styles.strip}>
      <AgentExecutionFooter run={run} onPress={() => host.open(CardRunSheet, card)} />
    </View>
  )
}
