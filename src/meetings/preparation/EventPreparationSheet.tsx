import type {CalendarEvent} from '@/data/types'

export interface EventPreparationSheetProps {
  visible: boolean
  event: CalendarEvent
  onClose: () => void
}

export const EventPreparationSheet = (_props: EventPreparationSheetProps) => null
