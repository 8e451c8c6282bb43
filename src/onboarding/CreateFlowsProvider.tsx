import {createContext, type ReactNode, useContext, useMemo, useState} from 'react'

export type QuickCreateFlow = 'capture' | 'task' | 'event' | 'note'

interface CreateFlowsState {
  quickCreateVisible: boolean
  quickCreateFlow: QuickCreateFlow
  projectCreationOpen: boolean
  /** Number of requests to open the day plan; a change opens it. */
  dayPlanRequest: number
}

export interface CreateFlowsContextValue extends CreateFlowsState {
  openQuickCreate: (flow?: QuickCreateFlow) => void
  closeQuickCreate: () => void
  openProjectCreation: () => void
  closeProjectCreation: () => void
  openDayPlan: () => void
}

const CreateFlowsContext = createContext<CreateFlowsContextValue | null>(null)

const isUnchanged = (state: CreateFlowsState, patch: Partial<CreateFlowsState>) =>
  (Object.keys(patch) as (keyof CreateFlowsState)[]).every(name => state[name] === patch[name])

/** Holds the state of the create sheets, which any screen can open. */
export function CreateFlowsProvider({children}: {children: ReactNode}) {
  const [state, setState] = useState<CreateFlowsState>({
    quickCreateVisible: false,
    quickCreateFlow: 'capture',
    projectCreationOpen: false,
    dayPlanRequest: 0,
  })
  // Stable references, because the effects of many screens depend on them.
  const [operations] = useState(() => {
    const change = (patch: Partial<CreateFlowsState>) =>
      setState(now => (isUnchanged(now, patch) ? now : {...now, ...patch}))
    return {
      openQuickCreate: (flow: QuickCreateFlow = 'capture') =>
        change({quickCreateFlow: flow, quickCreateVisible: true}),
      closeQuickCreate: () => change({quickCreateFlow: 'capture', quickCreateVisible: false}),
      openProjectCreation: () => change({projectCreationOpen: true}),
      closeProjectCreation: () => change({projectCreationOpen: false}),
      openDayPlan: () => setState(now => ({...now, dayPlanRequest: now.dayPlanRequest + 1})),
    }
  })
  const value = useMemo(() => ({...state, ...operations}), [state, operations])
  return <CreateFlowsContext value={value}>{children}</CreateFlowsContext>
}

export function useCreateFlows(): CreateFlowsContextValue {
  const value = useContext(CreateFlowsContext)
  if (!value) throw new Error('useCreateFlows must be used within CreateFlowsProvider')
  return value
}
