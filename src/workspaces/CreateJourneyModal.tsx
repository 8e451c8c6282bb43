import {useState} from 'react'
import {askToDiscard} from '@/editors/askToDiscard'
import {BottomSheet} from '@/ui/BottomSheet'
import {ManualJourneyBuilder} from './create/ManualJourneyBuilder'
import {workspacesCopy} from './workspacesCopy'

export interface CreateJourneyModalProps {
  open: boolean
  onAiComplete: () => void
  onOpenChange: (open: boolean) => void
  onComplete: () => void
}

const SNAP_POINTS = ['96%']

/** Where a project is made. */
export function CreateJourneyModal({open, onOpenChange, onComplete}: CreateJourneyModalProps) {
  const [hasWork, setHasWork] = useState(false)
  const close = () => onOpenChange(false)
  return (
    <BottomSheet
      visible={open}
      title={workspacesCopy.card.createProject}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.35}
      onClose={close}
      onCloseRequest={() => (hasWork ? askToDiscard(close) : close())}
    >
      <ManualJourneyBuilder onCancel={close} onClose={onComplete} onWork={setHasWork} />
    </BottomSheet>
  )
}
