import {type ComponentType, createContext} from 'react'
import type {AnchorRect} from '@/ui/measureAnchor'
import type {TaskListCardProps} from './cardProps'

/** What a row's popover or sheet is drawn with. */
export interface TaskCardOverlayProps {
  /** The row that opened it, with its task as it is now. */
  card: TaskListCardProps
  /** The control that opened a popover; null when it could not be measured. */
  anchor: AnchorRect | null
  onClose: () => void
}

export interface OpenTaskCardOverlay extends Omit<TaskCardOverlayProps, 'onClose'> {
  Content: ComponentType<TaskCardOverlayProps>
}

interface TaskCardOverlays {
  /** Closes what was open before. */
  open: (
    Content: ComponentType<TaskCardOverlayProps>,
    card: TaskListCardProps,
    anchor?: Promise<AnchorRect | null> | AnchorRect | null,
  ) => void
  close: () => void
  /** True the first time, so that scrolling back and forth doesn't read a run again and again. */
  isNewRun: (runId: string) => boolean
}

export function createTaskCardOverlays(
  show: (layer: OpenTaskCardOverlay | null) => void,
): TaskCardOverlays {
  let requests = 0
  const seenRuns = new Set<string>()
  const close = () => {
    requests += 1
    show(null)
  }
  const open = async (...[Content, card, anchor = null]: Parameters<TaskCardOverlays['open']>) => {
    close()
    const request = requests
    const measured = await anchor
    // Another control may have been pressed meanwhile.
    if (request === requests) show({Content, card, anchor: measured})
  }
  return {
    close,
    open: (...request) => void open(...request),
    isNewRun(runId) {
      const isNew = !seenRuns.has(runId)
      seenRuns.add(runId)
      return isNew
    },
  }
}

/** What opens from a row stands once for the whole list, and stays when its row scrolls away. */
export const TaskCardOverlayContext = createContext<TaskCardOverlays | null>(null)
