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
  /** A project was made with the AI. */
  onAiComplete: () => void
  onOpenChange: (open: boolean) => void
  /** A project was made. */
  onComplete: () => void
}

const SNAP_POINTS = ['96%']

/** Where a project is made: with the AI, or by hand. */
export function CreateJourneyModal({
  open,
  onAiComplete,
  onOpenChange,
  onComplete,
}: CreateJourneyModalProps) {
  const [isManual, setManual] = useState(false)
  const [work, setWork] = useState<UnsavedWorkspaceState>(null)
  useUnsavedChangesGuard(() => work === 'typed')
  const close = () => onOpenChange(false)
  return (
    <BottomSheet
      visible={open}
      title={workspacesCopy.card.createProject}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.35}
      onClose={close}
      onCloseRequest={() => confirmLeaveWorkspaceCreation(work, close)}
      hasWork={work !== null}
    >
      {isManual ? (
        <ManualJourneyBuilder
          onCancel={() => confirmLeaveWorkspaceCreation(work, () => setManual(false))}
          onClose={onComplete}
          onWork={setWork}
        />
      ) : (
        <AIJourneyBuilder
          onConfirmed={onAiComplete}
          onComplete={onComplete}
          onSwitchToManual={() => confirmLeaveWorkspaceCreation(work, () => setManual(true))}
          onWork={setWork}
        />
      )}
    </BottomSheet>
  )
}
