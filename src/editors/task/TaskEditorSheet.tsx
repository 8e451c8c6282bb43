import {useEffect, useState} from 'react'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {View} from 'react-native'
import {Sheet} from '@/ui/Sheet'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {InlinePanel} from '../InlinePanel'
import {useOpenPicker} from '../useOpenPicker'
import type {TaskEditorSheetProps} from './sheetProps'
import {getEditorTitle, TaskFields} from './TaskFields'
import {TaskPicker, type TaskPickerName} from './TaskPicker'
import {useTaskEditor} from './useTaskEditor'
import {useTaskVoice} from './useTaskVoice'

export type {TaskEditorSheetProps}

/** The one form in which a task is created or changed. It saves nothing itself: its host does. */
export function TaskEditorSheet(props: TaskEditorSheetProps) {
  const {visible, onClose} = props
  const [shown, setShown] = useState(props)
  if (visible && shown !== props) setShown(props)

  // Many hosts hold an editor that is never opened. One that is starts hidden, so that it can rise.
  const [isReady, setIsReady] = useState(false)
  useEffect(() => {
    if (visible) setIsReady(true)
  }, [visible])
  if (!visible && !isReady) return null

  // The host may have dropped the task already while the editor still leaves the screen.
  return <TaskEditorSheetContent {...shown} visible={visible && isReady} onClose={onClose} />
}

function TaskEditorSheetContent(props: TaskEditorSheetProps) {
  const {visible, inline = false} = props
  const editor = useTaskEditor(props)
  const voice = useTaskVoice(editor)
  const {opened, open, close} = useOpenPicker<TaskPickerName>(editor.opening)
  const {bottom} = useSafeAreaInsets()
  const keyboardLift = useKeyboardLift()
  const spaceBelow = editor.isOccurrence ? 8 : keyboardLift > 0 ? 12 : Math.max(bottom, 12)

  const picker = opened && (opened.name !== 'assignee' || editor.canAssign) && (
    <TaskPicker editor={editor} name={opened.name} anchor={opened.anchor} onClose={close} />
  )
  const presentation = {
    title: getEditorTitle(editor),
    visible,
    onClose: () => (picker ? close() : editor.leave()),
    overlay: picker,
  }
  const fields = (
    // What is changed while the form is being saved would be lost with it.
    <View style={{paddingBottom: spaceBelow, pointerEvents: editor.isSaving ? 'none' : 'auto'}}>
      <TaskFields
        editor={editor}
        voice={voice}
        onOpenPicker={(name, control) => void open(name, control)}
      />
    </View>
  )
  return inline ? (
    <InlinePanel {...presentation}>{fields}</InlinePanel>
  ) : (
    <Sheet
      {...presentation}
      snapPoints={['78%']}
      showHeader={false}
      showHandle={false}
      contentPaddingBottom={0}
    >
      {fields}
    </Sheet>
  )
}
