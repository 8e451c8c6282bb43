import Bell from 'lucide-react-native/icons/bell'
import BriefcaseBusiness from 'lucide-react-native/icons/briefcase-business'
import Calendar from 'lucide-react-native/icons/calendar'
import Flag from 'lucide-react-native/icons/flag'
import Repeat from 'lucide-react-native/icons/repeat'
import Target from 'lucide-react-native/icons/target'
import Timer from 'lucide-react-native/icons/timer'
import {type ComponentProps, type ComponentRef, useEffect, useRef} from 'react'
import {ScrollView, StyleSheet, View} from 'react-native'
import {AgentAssigneeAvatar} from '@/agents/AgentAvatar'
import {getPersonName} from '@/agents/taskAssignee'
import {TaskAssigneeAddIcon, TaskAssigneeAvatar} from '@/agents/TaskAssigneeChooser'
import {formatDate, formatRelativeDay, formatTime} from '@/i18n/dates'
import {showAlert} from '@/platform/alerts'
import {taskEditorCopy} from '../copy'
import {formatReminderDetail} from '../pickers/reminderRules'
import {formatRecurring, formatSimpleRecurrence} from '../pickers/repeatRules'
import {formatTaskDuration} from '../pickers/taskDuration'
import {ChipButton} from './ChipButton'
import {getEditorPriority} from './priorities'
import type {TaskPickerName} from './TaskPicker'
import {explainRepeat, type TaskEditor} from './useTaskEditor'

type Control = ComponentRef<typeof View> | null

interface TaskChipsProps {
  editor: TaskEditor
  /** Opens a picker beside the control that was pressed. */
  onOpenPicker: (name: TaskPickerName, control: Control) => void
}

const ICON = 15

function dateText(date: Date | null, hasTime: boolean): string | null {
  if (!date) return null
  const day = formatRelativeDay(date, {keys: ['today', 'tomorrow']}) ?? formatDate(date)
  return hasTime ? `${day}, ${formatTime(date)}` : day
}

/** One chip for each field of the task, in a row that scrolls. */
export function TaskChips({editor, onOpenPicker}: TaskChipsProps) {
  const {form, change, visible, opening, isOccurrence, isSubtask, workspace} = editor
  const {fields, ...copy} = taskEditorCopy
  const row = useRef<ComponentRef<typeof ScrollView>>(null)
  useEffect(() => {
    if (!visible) return
    const frame = requestAnimationFrame(() => row.current?.scrollTo({x: 0, animated: false}))
    return () => cancelAnimationFrame(frame)
  }, [visible, opening])

  const date = dateText(form.scheduledAt, form.scheduledHasTime)
  const deadline = dateText(form.deadline, form.deadlineHasTime)
  const priority = getEditorPriority(form.priority)
  const priorityLabel = priority.value === 'none' ? null : copy.priorities[priority.value]
  const reminder = formatReminderDetail(form.reminders)
  const repeat = formatSimpleRecurrence(form.simpleRecurrence) ?? formatRecurring(form.recurring)
  const hasDuration = Boolean(form.durationMinutes)
  const duration = formatTaskDuration(form.durationMinutes)

  const openReminder = (control: Control) => {
    if (form.recurring && !(form.scheduledAt && form.scheduledHasTime)) {
      showAlert(copy.alerts.timeFirstTitle, copy.alerts.timeFirstBody)
    } else onOpenPicker('reminder', control)
  }
  const openRepeat = (control: Control) => {
    if (!editor.canRepeat) return explainRepeat()
    if (isOccurrence) change({type: 'change', fields: {isWholeSeries: true}})
    onOpenPicker('recurring', control)
  }

  return (
    <ScrollView
      ref={row}
      horizontal
      bounces={false}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.row}
      contentContainerStyle={styles.chips}
    >
      <FieldButton
        icon={<Calendar size={ICON} />}
        label={date ?? copy.date}
        accessibilityLabel={date ? fields.dateWith(date) : copy.date}
        filled={date !== null}
        onOpen={control => onOpenPicker('scheduled', control)}
      />
      <FieldButton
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
        iconColor={workspace?.color || undefined}
        color={workspace?.color}
        backgroundColor={workspace?.bgColor}
        borderColor={workspace?.borderColor || workspace?.color}
        maxWidth={220}
        disabled={isSubtask}
        onOpen={control => onOpenPicker('workspace', control)}
      />
      {editor.canAssign && <AssigneeButton editor={editor} onOpenPicker={onOpenPicker} />}
      <FieldButton
        icon={<Flag size={ICON} />}
        iconColor={priorityLabel ? priority.color : undefined}
        label={priorityLabel ?? fields.priority}
        accessibilityLabel={priorityLabel ? fields.priorityWith(priorityLabel) : fields.priority}
        filled={priorityLabel !== null}
        maxWidth={190}
        onOpen={control => onOpenPicker('priority', control)}
      />
      <FieldButton
        icon={<Bell size={ICON} />}
        label={reminder || fields.remind}
        accessibilityLabel={
          form.reminders.length > 0 ? fields.remindWith(reminder || fields.remind) : fields.remind
        }
        filled={form.reminders.length > 0}
        maxWidth={210}
        onOpen={openReminder}
      />
      {!isSubtask && (
        <FieldButton
          icon={<Repeat size={ICON} />}
          label={repeat ?? fields.repeat}
          accessibilityLabel={repeat ? fields.repeatWith(repeat) : fields.repeat}
          filled={repeat !== null || isOccurrence}
          maxWidth={190}
          // Only older records repeat weekly in this way, and the picker can't show it.
          disabled={form.simpleRecurrence?.frequency === 'weekly'}
          onOpen={openRepeat}
        />
      )}
      <FieldButton
        icon={<Timer size={ICON} />}
        label={duration}
        accessibilityLabel={hasDuration ? fields.durationWith(duration) : copy.duration}
        filled={hasDuration}
        maxWidth={190}
        onOpen={control => onOpenPicker('duration', control)}
      />
      <FieldButton
        icon={<Target size={ICON} />}
        label={deadline ?? fields.deadline}
        accessibilityLabel={deadline ? fields.deadlineWith(deadline) : fields.deadline}
        filled={deadline !== null}
        maxWidth={190}
        onOpen={control => onOpenPicker('deadline', control)}
      />
    </ScrollView>
  )
}

function AssigneeButton({editor, onOpenPicker}: TaskChipsProps) {
  const {form, members, agents, userId, assigneeId, assignee, assigneeAgent} = editor
  const {assignee: title, fields} = taskEditorCopy
  const isChosen = Boolean(form.assigneeAgentId || assigneeId)
  const label = form.assigneeAgentId
    ? assigneeAgent?.name || title
    : assigneeId
      ? getPersonName(assignee, assigneeId)
      : title
  return (
    <FieldButton
      icon={
        form.assigneeAgentId ? (
          <AgentAssigneeAvatar agent={assigneeAgent ?? {id: form.assigneeAgentId}} size={22} />
        ) : assigneeId ? (
          <TaskAssigneeAvatar key={assigneeId} user={assignee} fallback={assigneeId} size={22} />
        ) : (
          <View style={styles.addIcon}>
            <TaskAssigneeAddIcon
              members={members}
              agents={agents}
              currentUserId={userId}
              size={16}
            />
          </View>
        )
      }
      label={label}
      accessibilityLabel={isChosen ? fields.assigneeWith(label) : title}
      filled={isChosen}
      maxWidth={180}
      onOpen={control => onOpenPicker('assignee', control)}
    />
  )
}

interface FieldButtonProps extends Omit<ComponentProps<typeof ChipButton>, 'onPress'> {
  onOpen: (control: Control) => void
}

/** A chip that can be found in the window. */
function FieldButton({onOpen, ...chip}: FieldButtonProps) {
  const control = useRef<ComponentRef<typeof View>>(null)
  return (
    <View ref={control} collapsable={false}>
      <ChipButton {...chip} onPress={() => onOpen(control.current)} />
    </View>
  )
}

const styles = StyleSheet.create({
  // The row scrolls up to the panel's edges.
  row: {marginHorizontal: -16, flexGrow: 0},
  chips: {paddingHorizontal: 16, gap: 8},
  // The agents' picture has wide empty margins, which may lie under its neighbours.
  addIcon: {width: 18, height: 18, alignItems: 'center', justifyContent: 'center'},
})
