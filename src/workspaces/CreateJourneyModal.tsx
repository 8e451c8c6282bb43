import {useState} from 'react'
import {askToDiscard} from '@/editors/askToDiscard'
import {BottomSheet} from '@/ui/BottomSheet'
import {AIJourneyBuilder} from './create/AIJourneyBuilder'
import {ManualJourneyBuilder} from './create/ManualJourneyBuilder'
import {workspacesCopy} from './workspacesCopy'

export interface CreateJourneyModalProps {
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
  const [hasWork, setHasWork] = useState(false)
  const close = () => onOpenChange(false)
  const leave = (then: () => void) => (hasWork ? askToDiscard(then) : then())
  return (
    <BottomSheet
      visible={open}
      title={workspacesCopy.card.createProject}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.35}
      onClose={close}
      onCloseRequest={() => leave(close)}
    >
      {isManual ? (
        <ManualJourneyBuilder
          onCancel={() => leave(() => setManual(false))}
          onClose={onComplete}
          onWork={setHasWork}
        />
      ) : (
        <AIJourneyBuilder
          onConfirmed={onAiComplete}
          onComplete={onComplete}
          onSwitchToManual={() => setManual(true)}
          onWork={setHasWork}
        />
      )}
    </BottomSheet>
  )
}
