import {createContext, type ReactNode, useContext, useMemo, useState} from 'react'

export type QuickCreateFlow = 'capture' | 'task' | 'event' | 'note'

interface CreateFlowsState {
  quickCreateVisible: boolean
  quickCreateFlow: QuickCreateFlow
  projectCreationOpen: boolean
  /** Counts the requests for the day plan; 0 means that none was made yet. */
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

const isPartOf = (state: CreateFlowsState, patch: Partial<CreateFlowsState>) =>
  (Object.keys(patch) as (keyof CreateFlowsState)[]).every(name => state[name] === patch[name])

/** The create surfaces that any screen can open. */
export function CreateFlowsProvider({children}: {children: ReactNode}) {
  const [state, setState] = useState<CreateFlowsState>({
    quickCreateVisible: false,
    quickCreateFlow: 'capture',
    projectCreationOpen: false,
    dayPlanRequest: 0,
  })
  // Effects of many screens depend on these, so they stay the same functions.
  const [operations] = useState(() => {
    const change = (patch: Partial<CreateFlowsState>) =>
      setState(now => (isPartOf(now, patch) ? now : {...now, ...patch}))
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
