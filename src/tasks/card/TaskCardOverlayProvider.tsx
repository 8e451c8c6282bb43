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

interface TaskCardOverlayProviderProps {
  /** Set when the row is rendered outside a list. The parent then controls which task opens. */
  card?: TaskListCardProps
  children: ReactNode
}

/** Renders the popovers and sheets that the rows of a list open. */
export function TaskCardOverlayProvider({card, children}: TaskCardOverlayProviderProps) {
  const [layer, setLayer] = useState<OpenTaskCardOverlay | null>(null)
  const [overlays] = useState(() => createTaskCardOverlays(setLayer))
  const isEditable = !card?.readOnly && !card?.deleteOnly
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  // Loads the agents for the assignee badges. Rows also work without them.
  useRefetchOnReconnect(isEditable ? loadAccountAiAgents : null)
  return (
    <>
      <TaskCardOverlayContext value={overlays}>{children}</TaskCardOverlayContext>
      {layer && <Layer {...layer} card={card ?? layer.card} onClose={overlays.close} />}
    </>
  )
}

function Layer({Content, card, ...rest}: OpenTaskCardOverlay & TaskCardOverlayProps) {
  // The task can change while its sheet is open, so read it from the store.
  const task = useRecord('task', card.task.id) ?? card.task
  return <Content {...rest} card={{...card, task}} />
}
