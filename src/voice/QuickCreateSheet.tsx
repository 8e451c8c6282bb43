import {useDataSelector} from '@/data/context'
import {toTaskChange} from '@/editors/task/taskChange'
import {TaskEditorSheet} from '@/editors/task/TaskEditorSheet'
import type {QuickCreateFlow} from '@/onboarding/CreateFlowsProvider'

export interface QuickCreateSheetProps {
  flow?: QuickCreateFlow
  visible: boolean
  onClose: () => void
  onReopen: () => void
  /** Called with the number of items created from drafts, when there are any. */
  onSaved: (count: number) => void
}

/**
 * What the capture button opens. A task is all that it can create so far, so nobody is asked what it
 * shall be: the title can be typed at once.
 */
export function QuickCreateSheet({visible, onClose}: QuickCreateSheetProps) {
  const workspaces = useDataSelector(data => data.workspaces)
  const createTask = useDataSelector(data => data.createTask)
  const refreshAll = useDataSelector(data => data.refreshAll)
  return (
    <TaskEditorSheet
      visible={visible}
      task={null}
      workspaces={workspaces}
      onClose={onClose}
      onSubmit={async payload => {
        await createTask(toTaskChange(payload))
        // The task is safe on the device; the store shows by itself what it could not load.
        refreshAll().catch(() => {})
      }}
    />
  )
}
