import {type ComponentType, createContext} from 'react'
import type {AnchorRect} from '@/ui/measureAnchor'
import type {TaskListCardProps} from './cardProps'

/** Props of a popover or sheet that a row opens. */
export interface TaskCardOverlayProps {
  /** Props of the row that opened it, with the current task. */
  card: TaskListCardProps
  /** The control that opened a popover; null when it could not be measured. */
  anchor: AnchorRect | null
  onClose: () => void
}

export interface OpenTaskCardOverlay extends Omit<TaskCardOverlayProps, 'onClose'> {
  Content: ComponentType<TaskCardOverlayProps>
}

interface TaskCardOverlays {
  /** Opens an overlay and closes the previous one. */
  open: (
    Content: ComponentType<TaskCardOverlayProps>,
    card: TaskListCardProps,
    anchor?: Promise<AnchorRect | null> | AnchorRect | null,
  ) => void
  close: () => void
  /** Returns true on the first call for a run, so that scrolling back doesn't fetch it again. */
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
    // Ignore this request if the user has pressed another control during the measurement.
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

/** Overlays are rendered once per list, so they stay open when their row scrolls away. */
export const TaskCardOverlayContext = createContext<TaskCardOverlays | null>(null)
