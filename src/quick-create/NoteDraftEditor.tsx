import {type Dispatch, useState} from 'react'
import {askToDiscard} from '@/editors/askToDiscard'
import {Field} from '@/ui/kit/Field'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Sheet} from '@/ui/Sheet'
import {quickCreateCopy} from './copy'
import type {EditedDraft} from './DraftEditors'
import type {DraftsAction} from './drafts'

interface NoteDraftEditorProps {
  edited: Extract<EditedDraft, {kind: 'note'}> | null
  change: Dispatch<DraftsAction>
  onClose: () => void
}

/** Title and text of a note that isn't created yet. */
export function NoteDraftEditor({edited, change, onClose}: NoteDraftEditorProps) {
  const [last, setLast] = useState(edited)
  const [title, setTitle] = useState('')
  const [text, setText] = useState('')
  if (edited !== last) {
    setLast(edited)
    // The text stays while the sheet leaves.
    if (edited) {
      setTitle(edited.draft.title)
      setText(edited.draft.text)
    }
  }
  const hasChanges = edited && (title !== edited.draft.title || text !== edited.draft.text)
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
        onChangeText={setTitle}
      />
      <Field
        multiline
        label={textField}
        placeholder={noteTextPlaceholder}
        value={text}
        onChangeText={setText}
      />
    </Sheet>
  )
}
