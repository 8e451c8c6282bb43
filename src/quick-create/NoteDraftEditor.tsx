/*
 * Shows a sheet with a form over one detected note draft and writes the result back as an editNote
 * action. Typing changes only the form, so the draft stays as it was until Done is pressed.
 */
import type {Dispatch} from 'react'
import {askToDiscard} from '@/editors/askToDiscard'
import {usePersistedForm} from '@/editors/usePersistedForm'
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

/** Edits the title and text of a note draft. */
export function NoteDraftEditor({edited, change, onClose}: NoteDraftEditorProps) {
  // The form is stored per draft key, and without a draft the key is null and both fields are
  // empty. Its change function is renamed to type because the change prop dispatches to the
  // drafts.
  const {
    form,
    filled,
    change: type,
    ...persisted
  } = usePersistedForm<NoteForm>(edited && `note-draft:${edited.key}`, () => ({
    title: edited?.draft.title ?? '',
    text: edited?.draft.text ?? '',
  }))
  const {title, text} = form
  const hasChanges = persisted.hasChanges()
  const leave = () => (hasChanges ? askToDiscard(onClose) : onClose())
  const save = () => {
    if (edited) {
      // Save the text only if it was edited, because voice input may have extended it meanwhile.
      const isText = text !== filled.text
      // If the text was "Oats" on opening and voice made it "Oats and water" while only the title
      // was typed, text is left out and the longer version survives.
      change({type: 'editNote', key: edited.key, title, ...(isText && {text})})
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
        onChangeText={typed => type({title: typed})}
      />
      <Field
        multiline
        label={textField}
        placeholder={noteTextPlaceholder}
        value={text}
        onChangeText={typed => type({text: typed})}
      />
    </Sheet>
  )
}
