export interface BookingLinkSheetProps {
  visible: boolean
  onClose: () => void
}

export const BookingLinkSheet = (_props: BookingLinkSheetProps) => null
