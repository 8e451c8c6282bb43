import {type ComponentType, createContext} from 'react'
import type {AnchorRect} from '@/ui/measureAnchor'
import type {TaskListCardProps} from './cardProps'

/** What a row's popover or sheet is drawn with. */
export interface LayerProps {
  /** The row that opened it, with its task as it is now. */
  card: TaskListCardProps
  /** The control that opened a popover; null when it could not be measured. */
  anchor: AnchorRect | null
  onClose: () => void
}

export interface OpenLayer extends Omit<LayerProps, 'onClose'> {
  Content: ComponentType<LayerProps>
}

interface CardHost {
  /** Closes what was open before. */
  open: (
    Content: ComponentType<LayerProps>,
    card: TaskListCardProps,
    anchor?: Promise<AnchorRect | null> | AnchorRect | null,
  ) => void
  close: () => void
  /** True the first time, so that scrolling back and forth doesn't read a run again and again. */
  isNewRun: (runId: string) => boolean
}

export function createCardHost(show: (layer: OpenLayer | null) => void): CardHost {
  let requests = 0
  const seenRuns = new Set<string>()
  const close = () => {
    requests += 1
    show(null)
  }
  const open = async (...[Content, card, anchor = null]: Parameters<CardHost['open']>) => {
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
export const CardHostContext = createContext<CardHost | null>(null)
