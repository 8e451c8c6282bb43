export interface DurationContentProps {
  /** 0 for none. */
  minutes: number
  onChange: (minutes: number | null) => void
  onClose: () => void
}

export const DurationContent = (_props: DurationContentProps) => null
