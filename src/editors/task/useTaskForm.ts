import {useReducer, useState} from 'react'
import {startOfDay} from '@/i18n/dates'
import {
  fillTaskForm,
  findSeriesLimit,
  getSavedTask,
  getTaskFormKey,
  isChanged,
  type SeriesLimit,
  type TaskFormAction,
  taskFormReducer,
  type TaskFormSource,
} from './form'

const firstForm = (source: TaskFormSource) => fillTaskForm(source, new Date())

/**
 * One showing of the editor. `count` rises with each filling and each closing: what was begun before
 * belongs to another form.
 */
const beginOpening = (key: string | null, count: number) => ({key, count, at: new Date()})

/**
 * The form, filled afresh when the editor opens or gets something else to edit, and left alone as long
 * as it shows the same.
 */
export function useTaskForm(
  visible: boolean,
  source: TaskFormSource,
  onLimit: (limit: SeriesLimit) => void,
) {
  const [form, dispatch] = useReducer(taskFormReducer, source, firstForm)
  /** The form as it would be without the user. */
  const [filled, setFilled] = useState(form)
  const [opening, setOpening] = useState(() => beginOpening(null, 0))

  const key = visible ? getTaskFormKey(source) : null
  if (key !== opening.key) {
    const next = beginOpening(key, opening.count + 1)
    setOpening(next)
    if (visible) {
      dispatch({type: 'fill', source, now: next.at})
      setFilled(fillTaskForm(source, next.at))
    }
  }

  const change = (action: TaskFormAction) => {
    const now = new Date()
    const step = {...action, now}
    dispatch(step)
    const before = getSavedTask(source.task) && filled
    const limit = findSeriesLimit(form, taskFormReducer(form, step), before)
    if (limit) {
      dispatch({type: 'limit', limit, filled: before, now})
      onLimit(limit)
    }
    if (action.type === 'storedReminders') setFilled(before => taskFormReducer(before, step))
  }
  return {
    form,
    filled,
    change,
    hasChanges: () => isChanged(form, filled, new Date()),
    /** What the form holds is safe now. */
    markSaved: () => setFilled(form),
    opening: opening.count,
    today: startOfDay(opening.at),
  }
}
