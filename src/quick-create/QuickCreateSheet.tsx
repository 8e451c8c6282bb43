/*
 * Keeps the state that must outlive a single opening of the capture sheet: the number of the
 * opening, an action to run after closing, and the new note being edited. The number is the key of
 * CaptureSheet, so each opening mounts it afresh.
 */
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
  /** Called with the number of created items, if any. */
  onSaved: (count: number) => void
}

/** The sheet behind "+": creates items from speech or with a form. Each opening has new state. */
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
  /** An action that must wait until the sheet has closed. */
  const [afterClose, setAfterClose] = useState<'voice-consent' | 'manual-recording' | null>(null)
  const [listeningOpening, setListeningOpening] = useState<number | null>(null)
  const [newNote, setNewNote] = useState<Note | null>(null)
  // Set during render, not in an effect, so that an opening never shows the previous one's state.
  // Updating wasVisible ends the repetition.
  if (visible !== wasVisible) {
    setWasVisible(visible)
    if (visible) {
      setOpening(opening + 1)
      setAfterClose(null)
    }
  }
  if (opening === 0) return null

  const closeThen = (next: typeof afterClose) => {
    // The first action wins if another button is pressed during the closing.
    setAfterClose(afterClose ?? next)
    onClose()
  }
  const askForVoice = async () => {
    // Reopening adds one to opening. Consent given in opening 1 stores 2, so the second listens at
    // once and the third doesn't. A refusal reopens the sheet too, without listening.
    if (await requestVoiceConsent()) setListeningOpening(opening + 1)
    onReopen()
  }
  const runAfterClose = () => {
    // Cleared first so that a later dismissal can't repeat it; afterClose below still has this
    // render's value.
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
        listensAtOnce={listeningOpening === opening}
        onClose={onClose}
        onNeedsVoiceConsent={() => closeThen('voice-consent')}
        onRecordMeeting={() => closeThen('manual-recording')}
        onCreateNote={() => {
          setNewNote(createDraftNote())
          onClose()
        }}
        onDismiss={runAfterClose}
        onSaved={onSaved}
      />
      {newNote && <NewNoteEditor note={newNote} onChange={setNewNote} />}
    </>
  )
}
