import {type ReactNode, useState} from 'react'
import {useDataSelector, useRecord} from '@/data/context'
import {useRefetchOnReconnect} from '@/data/useRefetchOnReconnect'
import {
  TaskCardOverlayContext,
  createTaskCardOverlays,
  type TaskCardOverlayProps,
  type OpenTaskCardOverlay,
} from './taskCardOverlays'
import type {TaskListCardProps} from './cardProps'

interface TaskCardHostProps {
  /** The row, where it stands alone: what it opens then follows what its owner hands it. */
  card?: TaskListCardProps
  children: ReactNode
}

/** Stands around the rows of a list and holds what they open. */
export function TaskCardOverlayProvider({card, children}: TaskCardHostProps) {
  const [layer, setLayer] = useState<OpenTaskCardOverlay | null>(null)
  const [host] = useState(() => createTaskCardOverlays(setLayer))
  const isEditable = !card?.readOnly && !card?.deleteOnly
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  // Without agents the rows only lack their assignees.
  useRefetchOnReconnect(isEditable ? loadAccountAiAgents : null)
  return (
    <>
      <TaskCardOverlayContext value={host}>{children}</TaskCardOverlayContext>
      {layer && <Layer {...layer} card={card ?? layer.card} onClose={host.close} />}
    </>
  )
}

function Layer({Content, card, ...rest}: OpenTaskCardOverlay & TaskCardOverlayProps) {
  // The task goes on changing while its sheet is open.
  const task = useRecord('task', card.task.id) ?? card.task
  return <Content {...rest} card={{...card, task}} />
}
