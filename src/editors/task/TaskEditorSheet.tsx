/*
 * Builds one editor object with useTaskEditor and hands it to both the fields and the picker, so a
 * choice made in a picker changes the same form that the fields show. The fields ask for a picker
 * by name and control, and useOpenPicker keeps which one is open.
 */
import {EditorFrame} from '../EditorFrame'
import {useOpenPicker} from '../useOpenPicker'
import {useLastVisibleProps} from '../useLastVisibleProps'
import type {TaskEditorSheetProps} from './sheetProps'
import {getTaskEditorTitle, TaskFields} from './TaskFields'
import {TaskPicker, type TaskPickerName} from './TaskPicker'
import {useTaskEditor} from './useTaskEditor'

/** The form for creating and editing tasks. The parent saves the result. */
export function TaskEditorSheet(props: TaskEditorSheetProps) {
  const shown = useLastVisibleProps(props)
  return shown && <TaskEditorSheetContent {...shown} />
}

/**
 * Separate from TaskEditorSheet because hooks can't follow an early return: the editor is set up
 * only once there are props to show.
 */
function TaskEditorSheetContent(props: TaskEditorSheetProps) {
  const editor = useTaskEditor(props)
  const {opened, open, close} = useOpenPicker<TaskPickerName>(editor.opening)
  return (
    <EditorFrame
      title={getTaskEditorTitle(editor)}
      visible={props.visible}
      inline={props.inline ?? false}
      isSaving={editor.isSaving}
      hasSpaceAtEnd={editor.isOccurrence}
      picker={
        opened &&
        (opened.name !== 'assignee' || editor.canAssign) && (
          <TaskPicker editor={editor} name={opened.name} anchor={opened.anchor} onClose={close} />
        )
      }
      onClosePicker={close}
      onLeave={editor.leave}
    >
      <TaskFields
        editor={editor}
        saveLabel={props.saveLabel}
        onOpenPicker={(name, control) => void open(name, control)}
      />
    </EditorFrame>
  )
}
