import Bell from 'lucide-react-native/icons/bell'
import BriefcaseBusiness from 'lucide-react-native/icons/briefcase-business'
import Calendar from 'lucide-react-native/icons/calendar'
import Flag from 'lucide-react-native/icons/flag'
import Repeat from 'lucide-react-native/icons/repeat'
import Target from 'lucide-react-native/icons/target'
import Timer from 'lucide-react-native/icons/timer'
import {StyleSheet, View} from 'react-native'
import {formatDate, formatRelativeDay, formatTime} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {AgentAssigneeAvatar} from '@/people/AgentAvatar'
import {getPersonName} from '@/people/taskAssignee'
import {TaskAssigneeAddIcon, TaskAssigneeAvatar} from '@/people/TaskAssigneeAvatar'
import {showAlert} from '@/platform/alerts'
import {useProjectColors} from '@/ui/theme/projectColors'
import {ChipButton, type PickerControl} from '../ChipButton'
import {ChipRow} from '../ChipRow'
import {taskEditorCopy} from '../copy'
import {formatReminderDetail} from '../pickers/reminderRules'
import {showCannotRepeatAlert} from '../showCannotRepeatAlert'
import {formatRecurring, formatSimpleRecurrence} from '../pickers/repeatRules'
import {formatTaskDuration} from '../pickers/taskDuration'
import {getEditorPriority} from './priorities'
import type {TaskPickerName} from './TaskPicker'
import type {TaskEditor} from './useTaskEditor'

interface TaskChipsProps {
  editor: TaskEditor
  /** Opens a picker beside the control that was pressed. */
  onOpenPicker: (name: TaskPickerName, control: PickerControl) => void
}

const ICON = 15

function dateText(date: Date | null, hasTime: boolean, today: Date): string | null {
  if (!date) return null
  const day = formatRelativeDay(date, {now: today, keys: ['today', 'tomorrow']}) ?? formatDate(date)
  return hasTime ? `${day}, ${formatTime(date)}` : day
}

/** One chip for each field of the task, in a row that scrolls. */
export function TaskChips({editor, onOpenPicker}: TaskChipsProps) {
  const {form, change, visible, opening, isOccurrence, isSubtask, workspace} = editor
  const {fields, ...copy} = taskEditorCopy

  const project = useProjectColors(workspace)
  const today = useToday()
  const date = dateText(form.scheduledAt, form.scheduledHasTime, today)
  const deadline = dateText(form.deadline, form.deadlineHasTime, today)
  const priority = getEditorPriority(form.priority)
  const priorityLabel = priority.value === 'none' ? null : copy.priorities[priority.value]
  const reminder = formatReminderDetail(form.reminders)
  const repeat = formatSimpleRecurrence(form.simpleRecurrence) ?? formatRecurring(editor.rule)
  const hasDuration = Boolean(form.durationMinutes)
  const duration = formatTaskDuration(form.durationMinutes)

  const openReminder = (control: PickerControl) => {
    if (form.recurring && !(form.scheduledAt && form.scheduledHasTime)) {
      showAlert(copy.alerts.timeFirstTitle, copy.alerts.timeFirstBody)
    } else onOpenPicker('reminder', control)
  }
  const openRepeat = (control: PickerControl) => {
    if (!editor.canRepeat) return showCannotRepeatAlert(copy.alerts)
    if (isOccurrence) change({type: 'change', fields: {isWholeSeries: true}})
    onOpenPicker('recurring', control)
  }

  return (
    <ChipRow visible={visible} opening={opening}>
      <ChipButton
        editor="task"
        icon={<Calendar size={ICON} />}
        label={date ?? copy.date}
        accessibilityLabel={date ? fields.dateWith(date) : copy.date}
        filled={date !== null}
        onPress={control => onOpenPicker('scheduled', control)}
      />
      <ChipButton
        editor="task"
        icon={<BriefcaseBusiness size={ICON} />}
        label={workspace?.name ?? fields.project}
        accessibilityLabel={
          isSubtask
            ? fields.projectInherited(workspace?.name ?? fields.noProject)
            : workspace
              ? fields.projectWith(workspace.name)
              : fields.project
        }
        filled={workspace !== null}
        iconColor={project.color}
        color={project.color}
        backgroundColor={project.bgColor}
        borderColor={project.borderColor ?? project.color}
        maxWidth={220}
        disabled={isSubtask}
        onPress={control => onOpenPicker('workspace', control)}
      />
      {editor.canAssign && <AssigneeButton editor={editor} onOpenPicker={onOpenPicker} />}
      <ChipButton
        editor="task"
        icon={<Flag size={ICON} />}
        iconColor={priorityLabel ? priority.color : undefined}
        label={priorityLabel ?? fields.priority}
        accessibilityLabel={priorityLabel ? fields.priorityWith(priorityLabel) : fields.priority}
        filled={priorityLabel !== null}
        maxWidth={190}
        onPress={control => onOpenPicker('priority', control)}
      />
      <ChipButton
        editor="task"
        icon={<Bell size={ICON} />}
        label={reminder || fields.remind}
        accessibilityLabel={
          form.reminders.length > 0 ? fields.remindWith(reminder || fields.remind) : fields.remind
        }
        filled={form.reminders.length > 0}
        maxWidth={210}
        onPress={openReminder}
      />
      {!isSubtask && (
        <ChipButton
          editor="task"
          icon={<Repeat size={ICON} />}
          label={repeat ?? fields.repeat}
          accessibilityLabel={repeat ? fields.repeatWith(repeat) : fields.repeat}
          filled={repeat !== null || isOccurrence}
          maxWidth={190}
          // Only older tasks have a weekly simple recurrence, and the repeat picker can't show it.
          disabled={form.simpleRecurrence?.frequency === 'weekly'}
          onPress={openRepeat}
        />
      )}
      <ChipButton
        editor="task"
        icon={<Timer size={ICON} />}
        label={duration}
        accessibilityLabel={hasDuration ? fields.durationWith(duration) : copy.duration}
        filled={hasDuration}
        maxWidth={190}
        onPress={control => onOpenPicker('duration', control)}
      />
      <ChipButton
        editor="task"
        icon={<Target size={ICON} />}
        label={deadline ?? fields.deadline}
        accessibilityLabel={deadline ? fields.deadlineWith(deadline) : fields.deadline}
        filled={deadline !== null}
        maxWidth={190}
        onPress={control => onOpenPicker('deadline', control)}
      />
    </ChipRow>
  )
}

function AssigneeButton({editor, onOpenPicker}: TaskChipsProps) {
  const {form, assigneeId, assignee, assigneeAgent} = editor
  const {assignee: title, fields} = taskEditorCopy
  const isChosen = Boolean(form.assigneeAgentId || assigneeId)
  const label = form.assigneeAgentId
    ? assigneeAgent?.name || title
    : assigneeId
      ? getPersonName(assignee, assigneeId)
      : title
  return (
    <ChipButton
      editor="task"
      icon={
        form.assigneeAgentId ? (
          <AgentAssigneeAvatar agent={assigneeAgent ?? {id: form.assigneeAgentId}} size={22} />
        ) : assigneeId ? (
          <TaskAssigneeAvatar key={assigneeId} user={assignee} fallback={assigneeId} size={22} />
        ) : (
          <AddIcon editor={editor} />
        )
      }
      label={label}
      accessibilityLabel={isChosen ? fields.assigneeWith(label) : title}
      filled={isChosen}
      maxWidth={180}
      onPress={control => onOpenPicker('assignee', control)}
    />
  )
}

/** A separate component, because `ChipButton` replaces the style of its icon. */
const AddIcon = ({editor: {members, agents, userId}}: Pick<TaskChipsProps, 'editor'>) => (
  <View style={styles.addIcon}>
    <TaskAssigneeAddIcon members={members} agents={agents} currentUserId={userId} size={16} />
  </View>
)

const styles = StyleSheet.create({
  // The agents' icon has wide empty margins, which may overlap its neighbours.
  addIcon: {width: 18, height: 18, alignItems: 'center', justifyContent: 'center'},
})
