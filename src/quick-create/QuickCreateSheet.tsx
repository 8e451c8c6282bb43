import {useState} from 'react'
import {useAiConsent} from '@/auth/consent/context'
import type {Note} from '@/data/types'
import {requestManualCallRecording} from '@/meetings/recording/manualRequests'
import {createDraftNote} from '@/note-editor/draftNote'
import type {QuickCreateFlow} from '@/onboarding/CreateFlowsProvider'
import {CaptureSheet} from './CaptureSheet'
import {NewNoteEditor} from './NewNoteEditor'

interface QuickCreateSheetProps {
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
  /** What can only begin when the sheet has gone. */
  const [afterClose, setAfterClose] = useState<'voice-consent' | 'manual-recording' | null>(null)
  const [listensIn, setListensIn] = useState<number | null>(null)
  const [newNote, setNewNote] = useState<Note | null>(null)
  if (visible !== wasVisible) {
    setWasVisible(visible)
    if (visible) {
      setOpening(opening + 1)
      setAfterClose(null)
    }
  }
  if (opening === 0) return null

  const closeFor = (next: typeof afterClose) => {
    setAfterClose(afterClose ?? next)
    onClose()
  }
  const askForVoice = async () => {
    if (await requestVoiceConsent()) setListensIn(opening + 1)
    onReopen()
  }
  const goOn = () => {
    setAfterClose(null)
    if (afterClose === 'voice-consent') void askForVoice()
    if (afterClose === 'manual-recording') requestManualCallRecording()
  }
  return (
    <>
      <CaptureSheet
        key={opening}
        flow={flow}
        visible={visible}
        listensAtOnce={listensIn === opening}
        onClose={onClose}
        onNeedsVoiceConsent={() => closeFor('voice-consent')}
        onRecordMeeting={() => closeFor('manual-recording')}
        onCreateNote={() => {
          setNewNote(createDraftNote())
          onClose()
        }}
        onDismiss={goOn}
        onSaved={onSaved}
      />
      {newNote && <NewNoteEditor note={newNote} onChange={setNewNote} />}
    </>
  )
}
