export interface CreateJourneyModalProps {
  open: boolean
  onAiComplete: () => void
  onOpenChange: (open: boolean) => void
  onComplete: () => void
}

/** Projects can't be created in the app yet; nothing offers to open this. */
export const CreateJourneyModal = (_properties: CreateJourneyModalProps) => null
