import {useReducer, useState} from 'react'
import {startOfDay} from '@/calendar/dates'
import {
  fillTaskForm,
  getTaskFormKey,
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
export function useTaskForm(visible: boolean, source: TaskFormSource) {
  const [form, dispatch] = useReducer(taskFormReducer, source, firstForm)
  const [opening, setOpening] = useState(() => beginOpening(null, 0))

  const key = visible ? getTaskFormKey(source) : null
  if (key !== opening.key) {
    const next = beginOpening(key, opening.count + 1)
    setOpening(next)
    if (visible) dispatch({type: 'fill', source, now: next.at})
  }

  const change = (action: TaskFormAction) => dispatch({...action, now: new Date()})
  return {form, change, opening: opening.count, today: startOfDay(opening.at)}
}
