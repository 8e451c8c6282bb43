import {type Dispatch, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {askToDiscard} from '@/editors/askToDiscard'
import {
  readPersistedDraft,
  type FormDraft,
  mergeDraftIntoForm,
  useDraftPersistence,
} from '@/editors/draftPersistence'
import {Field} from '@/ui/kit/Field'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Sheet} from '@/ui/Sheet'
import type {SmartCaptureNoteDraft} from '@/voice/capture/types'
import {quickCreateCopy} from './copy'
import type {EditedDraft} from './DraftEditors'
import type {DraftsAction} from './detectedDrafts'

interface NoteDraftEditorProps {
  edited: Extract<EditedDraft, {kind: 'note'}> | null
  change: Dispatch<DraftsAction>
  onClose: () => void
}

type NoteForm = Pick<SmartCaptureNoteDraft, 'title' | 'text'>

/** Title and text of a note that isn't created yet. */
export function NoteDraftEditor({edited, change, onClose}: NoteDraftEditorProps) {
  const userId = useAuth().user?.id ?? null
  const [last, setLast] = useState(edited)
  const [form, setForm] = useState<NoteForm>({title: '', text: ''})
  const place = edited && `note-draft:${edited.key}`
  if (edited !== last) {
    setLast(edited)
    // The text stays while the sheet leaves.
    if (edited) {
      const {title, text} = edited.draft
      const kept = readPersistedDraft<FormDraft<NoteForm>>(userId, place!)
      setForm(kept ? mergeDraftIntoForm(kept, {title, text}) : {title, text})
    }
  }
  const {title, text} = form
  const hasChanges = edited && (title !== edited.draft.title || text !== edited.draft.text)
  useDraftPersistence(place, () =>
    hasChanges ? {form, filled: {title: edited.draft.title, text: edited.draft.text}} : null,
  )
  const leave = () => (hasChanges ? askToDiscard(onClose) : onClose())
  const save = () => {
    if (edited) {
      const {key, draft} = edited
      // More may have been dictated since.
      const isText = text !== draft.text
      change({type: 'editNote', key, title, ...(isText && {text})})
    }
    onClose()
  }
  const {editNote, done, nameField, notePlaceholder, textField, noteTextPlaceholder} =
    quickCreateCopy
  return (
    <Sheet
      visible={edited !== null}
      title={editNote}
      onClose={leave}
      footer={<PrimaryButton icon="checkmark" label={done} onPress={save} />}
    >
      <Field
        label={nameField}
        placeholder={notePlaceholder}
        value={title}
        onChangeText={typed => setForm(now => ({...now, title: typed}))}
      />
      <Field
        multiline
        label={textField}
        placeholder={noteTextPlaceholder}
        value={text}
        onChangeText={typed => setForm(now => ({...now, text: typed}))}
      />
    </Sheet>
  )
}
