import {type ReactNode, useState} from 'react'
import {useDataSelector, useRecord} from '@/data/context'
import {useReadWhenConnected} from '@/data/useReadWhenConnected'
import {CardHostContext, createCardHost, type LayerProps, type OpenLayer} from './cardHost'
import type {TaskListCardProps} from './cardProps'

interface TaskCardHostProps {
  /** The row, where it stands alone: what it opens then follows what its owner hands it. */
  card?: TaskListCardProps
  children: ReactNode
}

/** Stands around the rows of a list and holds what they open. */
export function TaskCardHost({card, children}: TaskCardHostProps) {
  const [layer, setLayer] = useState<OpenLayer | null>(null)
  const [host] = useState(() => createCardHost(setLayer))
  const isEditable = !card?.readOnly && !card?.deleteOnly
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  // Without agents the rows only lack their assignees.
  useReadWhenConnected(isEditable ? loadAccountAiAgents : null)
  return (
    <>
      <CardHostContext value={host}>{children}</CardHostContext>
      {layer && <Layer {...layer} card={card ?? layer.card} onClose={host.close} />}
    </>
  )
}

function Layer({Content, card, ...rest}: OpenLayer & LayerProps) {
  // The task goes on changing while its sheet is open.
  const task = useRecord('task', card.task.id) ?? card.task
  return <Content {...rest} card={{...card, task}} />
}
