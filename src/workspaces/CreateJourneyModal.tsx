import {useState} from 'react'
import {useUnsavedChangesGuard} from '@/editors/useUnsavedChangesGuard'
import {BottomSheet} from '@/ui/BottomSheet'
import {workspacesCopy} from './copy'
import {AIJourneyBuilder} from './create/AIJourneyBuilder'
import {
  confirmLeaveWorkspaceCreation,
  type UnsavedWorkspaceState,
} from './create/confirmLeaveWorkspaceCreation'
import {ManualJourneyBuilder} from './create/ManualJourneyBuilder'

interface CreateJourneyModalProps {
  open: boolean
  /** Called when the AI has created a workspace. */
  onAiComplete: () => void
  onOpenChange: (open: boolean) => void
  /** Called when a workspace has been created, in either way. */
  onComplete: () => void
}

const SNAP_POINTS = ['96%']

/** Sheet for creating a workspace, with the AI or manually. */
export function CreateJourneyModal({
  open,
  onAiComplete,
  onOpenChange,
  onComplete,
}: CreateJourneyModalProps) {
  const [isManual, setManual] = useState(false)
  const [unsavedState, setUnsavedState] = useState<UnsavedWorkspaceState>(null)
  useUnsavedChangesGuard(() => unsavedState === 'typed')
  const close = () => onOpenChange(false)
  return (
    <BottomSheet
      visible={open}
      title={workspacesCopy.card.createProject}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.35}
      onClose={close}
      onCloseRequest={() => confirmLeaveWorkspaceCreation(unsavedState, close)}
      hasWork={unsavedState !== null}
    >
      {isManual ? (
        <ManualJourneyBuilder
          onCancel={() => confirmLeaveWorkspaceCreation(unsavedState, () => setManual(false))}
          onClose={onComplete}
          onUnsavedStateChange={setUnsavedState}
        />
      ) : (
        <AIJourneyBuilder
          onConfirmed={onAiComplete}
          onComplete={onComplete}
          onSwitchToManual={() =>
            confirmLeaveWorkspaceCreation(unsavedState, () => setManual(true))
          }
          onUnsavedStateChange={setUnsavedState}
        />
      )}
    </BottomSheet>
  )
}
