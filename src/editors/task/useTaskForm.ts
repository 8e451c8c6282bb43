import {showAlert} from '@/platform/alerts'
import {taskEditorCopy} from '../copy'
import {REMINDER_FIELDS} from '../formReminders'
import {REPEAT_FIELDS} from '../formRepeat'
import {useEditorForm} from '../useEditorForm'
import {
  fillTaskForm,
  getSavedTask,
  getTaskFormKey,
  convertFormTimeZone,
  type TaskForm,
  type TaskFormSource,
} from './taskForm'
import {type TaskFormAction, taskFormReducer} from './taskFormReducer'
import {findUnsupportedSeriesField, type UnsupportedSeriesField} from './unsupportedSeriesFields'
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

function showUnsupportedSeriesFieldAlert(limit: UnsupportedSeriesField) {
  const {alerts} = taskEditorCopy
  if (limit === 'deadline') showAlert(alerts.seriesDeadlineTitle, alerts.seriesDeadlineBody)
  else showAlert(alerts.seriesPriorityTitle, alerts.seriesPriorityBody)
}

/** The task form. Values that a series can't store are reverted immediately, with an alert. */
export function useTaskForm(visible: boolean, source: TaskFormSource) {
  const editor = useEditorForm<TaskFormSource, TaskForm, TaskFormAction>(visible, source, rules)
  const {form, filled} = editor
  return {
    ...editor,
    change: (action: TaskFormAction) => {
      const before = getSavedTask(source.task) && filled
      const limit = findUnsupportedSeriesField(form, editor.change(action), before)
      if (!limit) return
      editor.change({type: 'limit', limit, filled: before})
      showUnsupportedSeriesFieldAlert(limit)
    },
  }
}
