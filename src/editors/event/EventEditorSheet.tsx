import {useState} from 'react'
import {EditorFrame} from '../EditorFrame'
import {useOpenPicker} from '../useOpenPicker'
import {useLastVisibleProps} from '../useLastVisibleProps'
import {EventFields, getEventEditorTitle} from './EventFields'
import {EventPicker, type EventPickerName} from './EventPicker'
import type {TextPanelName} from './TextPanel'
import type {EventEditorSheetProps} from './sheetProps'
import {useEventEditor} from './useEventEditor'

/** The form for creating and editing events. The parent saves the result. */
export function EventEditorSheet(props: EventEditorSheetProps) {
  const shown = useLastVisibleProps(props)
  return shown && <EventEditorSheetContent {...shown} />
}

function EventEditorSheetContent(props: EventEditorSheetProps) {
  const editor = useEventEditor(props)
  const {opening} = editor
  const {opened, open, close} = useOpenPicker<EventPickerName>(opening)
  const [lastPanel, setPanel] = useState<{name: TextPanelName; opening: number} | null>(null)
  const panel = lastPanel?.opening === opening ? lastPanel.name : null
  const closePanel = () => setPanel(null)
  return (
    <EditorFrame
      title={getEventEditorTitle(editor)}
      visible={props.visible}
      inline={props.inline ?? false}
      isSaving={editor.isSaving}
      hasSpaceAtEnd={false}
      picker={
        opened &&
        (opened.name !== 'attendees' || editor.members.length > 0) && (
          <EventPicker editor={editor} name={opened.name} anchor={opened.anchor} onClose={close} />
        )
      }
      onClosePicker={close}
      // The first press closes an open text panel, the second one the editor.
      onLeave={panel ? closePanel : editor.leave}
    >
      <EventFields
        editor={editor}
        saveLabel={props.saveLabel}
        panel={panel}
        onClosePanel={closePanel}
        onTogglePanel={name => {
          close()
          setPanel(name === panel ? null : {name, opening})
        }}
        onOpenPicker={(name, control) => {
          closePanel()
          void open(name, control)
        }}
      />
    </EditorFrame>
  )
}
