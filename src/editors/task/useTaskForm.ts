import {showAlert} from '@/platform/alerts'
import {taskEditorCopy} from '../copy'
import {REMINDER_FIELDS} from '../formReminders'
import {REPEAT_FIELDS} from '../formRepeat'
import {useEditorForm} from '../useEditorForm'
import {hasUnsupportedDeadline} from './seriesDeadline'
import {
  fillTaskForm,
  getSavedTask,
  getTaskFormKey,
  convertFormTimeZone,
  type TaskForm,
  type TaskFormSource,
} from './taskForm'
import {type TaskFormAction, taskFormReducer} from './taskFormReducer'
import {isChanged} from './taskPayload'

const rules = {
  keyOf: getTaskFormKey,
  fill: fillTaskForm,
  reduce: taskFormReducer,
  isChanged,
  convertFormTimeZone,
  groups: [
    ['scheduledAt', 'scheduledHasTime'],
    ['deadline', 'deadlineHasTime'],
    ['assigneeId', 'assigneeAgentId'],
    REMINDER_FIELDS,
    REPEAT_FIELDS,
  ] as const,
}

/** The task form. A deadline, which a series can't store, is reverted immediately, with an alert. */
export function useTaskForm(visible: boolean, source: TaskFormSource) {
  const editor = useEditorForm<TaskFormSource, TaskForm, TaskFormAction>(visible, source, rules)
  const {form, filled} = editor
  return {
    ...editor,
    change: (action: TaskFormAction) => {
      const before = getSavedTask(source.task) && filled
      if (!hasUnsupportedDeadline(form, editor.change(action), before)) return
      editor.change({type: 'revertDeadline', filled: before})
      const {seriesDeadlineTitle, seriesDeadlineBody} = taskEditorCopy.alerts
      showAlert(seriesDeadlineTitle, seriesDeadlineBody)
    },
  }
}
