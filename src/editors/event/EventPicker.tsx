import {toggled} from '@/ui/listTools/listTools'
import type {AnchorRect} from '@/ui/measureAnchor'
import {eventEditorCopy} from '../copy'
import {DatePickerPopover} from '../datePicker/DatePickerPopover'
import {PickerLayer} from '../PickerLayer'
import {ReminderPickerContent} from '../pickers/ReminderPicker'
import {RepeatPicker} from '../pickers/RepeatPicker'
import {TimeWheelPickerPopover} from '../pickers/TimeWheelPickerPopover'
import {WorkspacesPopover} from '../pickers/WorkspacesPopover'
import {EventAttendeesPopover} from './EventAttendees'
import {getEarliestDay, getFormStart} from './eventForm'
import type {EventEditor} from './useEventEditor'

export type EventPickerName = 'date' | 'time' | 'project' | 'attendees' | 'reminder' | 'repeat'

interface EventPickerProps {
  editor: EventEditor
  name: EventPickerName
  anchor: AnchorRect | null
  onClose: () => void
}

/** Renders the open picker above the editor. */
export function EventPicker({name, anchor, ...rest}: EventPickerProps) {
  const copy = eventEditorCopy
  const closeLabels = {
    date: copy.closeDatePicker,
    time: copy.closeTimePicker,
    project: copy.closeProjectPicker,
    attendees: copy.closeAttendeesPicker,
    reminder: copy.closeReminderPicker,
    repeat: copy.closeRepeatPicker,
  }
  return (
    <PickerLayer
      key={name}
      anchor={anchor}
      gap={10}
      closeLabel={closeLabels[name]}
      onClose={rest.onClose}
    >
      <EventPickerCard {...rest} name={name} />
    </PickerLayer>
  )
}

function EventPickerCard({editor, name, onClose}: Omit<EventPickerProps, 'anchor'>) {
  const {form, change, today, attendeeIds} = editor
  switch (name) {
    case 'date':
      return (
        <DatePickerPopover
          selectedDate={form.day}
          minimumDate={getEarliestDay(form, today)}
          onSelectDate={day => {
            change({type: 'day', day})
            onClose()
          }}
          onClose={onClose}
        />
      )
    case 'time':
      return (
        <TimeWheelPickerPopover
          start={form.allDay ? null : form.start}
          end={form.allDay ? null : form.end}
          mayPassMidnight
          onDone={hours => {
            change({type: 'hours', ...hours})
            onClose()
          }}
          onCancel={onClose}
        />
      )
    case 'project':
      return (
        <WorkspacesPopover
          workspaces={editor.workspaces}
          selectedWorkspaceId={form.workspaceId}
          onChooseWorkspace={workspace => {
            change({type: 'workspace', workspace})
            onClose()
          }}
        />
      )
    case 'attendees': {
      const choose = (ids: readonly string[]) =>
        change({type: 'change', fields: {attendeeIds: ids}})
      return (
        <EventAttendeesPopover
          members={editor.members}
          selectedAttendeeIds={attendeeIds}
          onClear={() => choose([])}
          onToggleAttendee={({userId}) => choose(toggled(attendeeIds, userId))}
        />
      )
    }
    case 'reminder':
      return (
        <ReminderPickerContent
          value={form.reminders}
          date={getFormStart(form)}
          dateHasTime={!form.allDay}
          relativeOnly={form.recurring !== null}
          onChange={reminders => change({type: 'reminders', reminders})}
          onClose={onClose}
        />
      )
    case 'repeat':
      return (
        <RepeatPicker
          form={form}
          usesSimpleRecurrence={editor.repeatAccess.usesSimpleRecurrence}
          date={getFormStart(form)}
          firstDay={form.day}
          seriesDate={getFormStart({...form, day: form.ownDay ?? form.day})}
          today={today}
          change={change}
          onClose={onClose}
        />
      )
  }
}
