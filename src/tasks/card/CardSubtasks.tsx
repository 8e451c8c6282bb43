import {type ReactNode, useState} from 'react'
import {useDataSelector} from '@/data/context'
import {toTaskChange} from '@/editors/task/taskChange'
import {TaskEditorSheet} from '@/editors/task/TaskEditorSheet'
import {TaskSubtasksSheet} from '../TaskSubtasksSheet'
import type {TaskCardOverlayProps} from './taskCardOverlays'
import type {TaskListCardProps} from './cardProps'

interface CardSubtasksProps extends TaskCardOverlayProps {
  renderCard: (card: TaskListCardProps) => ReactNode
}

/** The subtasks sheet of a row, with the form for a new subtask. */
export function CardSubtasks({card, onClose, renderCard}: CardSubtasksProps) {
  const {task, workspaces} = card
  const [isAdding, setAdding] = useState(false)
  const createSubtask = useDataSelector(data => data.createSubtask)
  return (
    <>
      <TaskSubtasksSheet
        visible
        task={task}
        onClose={onClose}
        onAdd={() => setAdding(true)}
        renderSubtask={subtask =>
          renderCard({...card, task: subtask, showSubtasksSwipeAction: false})
        }
      />
      <TaskEditorSheet
        visible={isAdding}
        task={null}
        parentTask={task}
        workspaces={workspaces}
        onClose={() => setAdding(false)}
        onSubmit={payload => createSubtask(task.id, toTaskChange(payload))}
      />
    </>
  )
}
