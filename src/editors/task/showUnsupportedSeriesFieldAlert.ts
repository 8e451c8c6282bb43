import {showAlert} from '@/platform/alerts'
import {taskEditorCopy} from '../copy'
import type {UnsupportedSeriesField} from './unsupportedSeriesFields'

export function showUnsupportedSeriesFieldAlert(limit: UnsupportedSeriesField) {
  const {alerts} = taskEditorCopy
  if (limit === 'deadline') showAlert(alerts.seriesDeadlineTitle, alerts.seriesDeadlineBody)
  else showAlert(alerts.seriesPriorityTitle, alerts.seriesPriorityBody)
}
