import {useState} from 'react'
import {useAiConsent} from '@/auth/consent/context'
import type {QuickCreateFlow} from '@/onboarding/CreateFlowsProvider'
import {CaptureSheet} from './quick-create/CaptureSheet'

export interface QuickCreateSheetProps {
  flow?: QuickCreateFlow
  visible: boolean
  onClose: () => void
  onReopen: () => void
  /** Called with the number of items created from drafts, when there are any. */
  onSaved: (count: number) => void
}

/**
 * What the capture button opens: say what you have in mind and approve what was made of it, or fill in
 * a form. Every opening starts afresh.
 */
export function QuickCreateSheet({
  flow = 'capture',
  visible,
  onClose,
  onReopen,
  onSaved,
}: QuickCreateSheetProps) {
  const {requestVoiceConsent} = useAiConsent()
  const [wasVisible, setWasVisible] = useState(false)
  const [opening, setOpening] = useState(0)
  /** The question about voice can only be shown when the sheet has gone. */
  const [asksForVoice, setAsksForVoice] = useState(false)
  const [listensIn, setListensIn] = useState<number | null>(null)
  if (visible !== wasVisible) {
    setWasVisible(visible)
    if (visible) {
      setOpening(opening + 1)
      setAsksForVoice(false)
    }
  }
  if (opening === 0) return null

  const askForVoice = async () => {
    setAsksForVoice(false)
    if (await requestVoiceConsent()) setListensIn(opening + 1)
    onReopen()
  }
  return (
    <CaptureSheet
      key={opening}
      flow={flow}
      visible={visible}
      listensAtOnce={listensIn === opening}
      onClose={onClose}
      onNeedsVoiceConsent={() => {
        setAsksForVoice(true)
        onClose()
      }}
      onDismiss={() => {
        if (asksForVoice) void askForVoice()
      }}
      onSaved={onSaved}
    />
  )
}
