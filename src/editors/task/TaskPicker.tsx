/*
 * Turns the name of the open picker into its content, filled from the editor's form, and turns
 * what is chosen into an action for the editor's change. Date, priority, workspace and assignee
 * are settled by one choice, so those cases call change and then onClose. Reminder, repeat and
 * duration can change several times while open and receive onClose to call themselves.
 */
import {TaskAssigneePopover} from '@/people/TaskAssigneePopover'
import type {AnchorRect} from '@/ui/measureAnchor'
import {taskEditorCopy} from '../copy'
import {DatePickerPopover} from '../datePicker/DatePickerPopover'
import {PickerLayer} from '../PickerLayer'
import {DurationContent} from '../pickers/DurationContent'
import {ReminderPickerContent} from '../pickers/ReminderPicker'
import {RepeatPicker} from '../pickers/RepeatPicker'
import {getRecurringStartDate} from '../pickers/repeatRules'
import {WorkspacesPopover} from '../pickers/WorkspacesPopover'
import {type DateTarget, getEarliestDay} from './taskForm'
import {PriorityPicker} from './PriorityPicker'
import type {TaskEditor} from './useTaskEditor'

/**
 * Apart from the two date targets, which share one label, each name is also a key of
 * taskEditorCopy.close; a new name needs a label there and a case in TaskPickerCard.
 */
export type TaskPickerName =
  | DateTarget
  | 'priority'
  | 'workspace'
  | 'assignee'
  | 'reminder'
  | 'recurring'
  | 'duration'

interface TaskPickerProps {
  editor: TaskEditor
  name: TaskPickerName
  anchor: AnchorRect | null
  onClose: () => void
}

/** Renders the open picker above the editor. */
export function TaskPicker({name, anchor, ...rest}: TaskPickerProps) {
  const {close} = taskEditorCopy
  // The key remounts the layer when the name changes. Without it, going from scheduled to deadline
  // would reuse the same date popover along with its internal state.
  return (
    <PickerLayer
      key={name}
      anchor={anchor}
      closeLabel={name === 'scheduled' || name === 'deadline' ? close.date : close[name]}
      onClose={rest.onClose}
    >
      <TaskPickerCard {...rest} name={name} />
    </PickerLayer>
  )
}

function TaskPickerCard({editor, name, onClose}: Omit<TaskPickerProps, 'anchor'>) {
  const {form, change, today} = editor
  switch (name) {
    case 'scheduled':
    case 'deadline': {
      const [date, hasTime] =
        name === 'scheduled'
          ? [form.scheduledAt, form.scheduledHasTime]
          : [form.deadline, form.deadlineHasTime]
      // Today is only where the popover starts when no date is set; the form keeps null until a
      // day is chosen. The minimum applies to the date that a repeat counts from: with both dates
      // set, scheduled can't go before today, but the deadline can.
      return (
        <DatePickerPopover
          showTime
          selectedDate={date ?? today}
          selectedHasTime={hasTime}
          minimumDate={getEarliestDay(form, name, today)}
          onSelectDate={(chosen, chosenHasTime) => {
            change({type: 'date', target: name, date: chosen, hasTime: chosenHasTime})
            onClose()
          }}
          onClose={onClose}
        />
      )
    }
    case 'priority':
      return (
        <PriorityPicker
          value={form.priority}
          onChange={priority => {
            change({type: 'change', fields: {priority}})
            onClose()
          }}
        />
      )
    case 'workspace':
      return (
        <WorkspacesPopover
          workspaces={editor.workspaces}
          selectedWorkspaceId={form.workspaceId}
          onChooseWorkspace={workspace => {
            // This step also checks the assignee against the chosen workspace; a null workspace
            // clears the assignee too.
            change({type: 'workspace', workspace})
            onClose()
          }}
        />
      )
    case 'assignee':
      return (
        <TaskAssigneePopover
          members={editor.members}
          agents={editor.agents}
          currentUserId={editor.userId}
          selectedAssigneeId={editor.assigneeId}
          selectedAgentId={form.assigneeAgentId}
          onChooseAssignee={member => {
            // No member means unassigned: userId becomes null, and this action clears the agent as
            // well.
            change({type: 'person', userId: member?.userId ?? null})
            onClose()
          }}
          onChooseAgent={agent => {
            // Clears the person, so a task never keeps both after a choice here.
            change({type: 'agent', agentId: agent.id})
            onClose()
          }}
        />
      )
    case 'reminder':
      // The date and its time flag must come from the same field. With no scheduled date and a
      // deadline at 15:00, both are taken from the deadline.
      return (
        <ReminderPickerContent
          value={form.reminders}
          date={form.scheduledAt ?? form.deadline}
          dateHasTime={form.scheduledAt ? form.scheduledHasTime : form.deadlineHasTime}
          relativeOnly={form.recurring !== null}
          onChange={reminders => change({type: 'reminders', reminders})}
          onClose={onClose}
        />
      )
    case 'recurring':
      // Only date falls back to today; firstDay stays null when nothing is scheduled, so the
      // picker can tell the two apart. For seriesDate, ownStart goes before the scheduled date.
      return (
        <RepeatPicker
          form={form}
          usesSimpleRecurrence={editor.repeatAccess.usesSimpleRecurrence}
          date={form.scheduledAt ?? today}
          firstDay={form.scheduledAt}
          seriesDate={getRecurringStartDate(form.ownStart ?? form.scheduledAt, form.deadline)}
          today={today}
          change={change}
          onClose={onClose}
        />
      )
    case 'duration':
      // An unset duration is shown as 0 minutes, but the form keeps null until onChange runs.
      return (
        <DurationContent
          minutes={form.durationMinutes ?? 0}
          onChange={durationMinutes => change({type: 'change', fields: {durationMinutes}})}
          onClose={onClose}
        />
      )
  }
}
