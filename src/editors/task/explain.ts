/*
 * Shows alerts with texts from taskEditorCopy and returns nothing to the caller.
 */
import {showAlert} from '@/platform/alerts'
import {taskEditorCopy} from '../copy'
import type {SeriesLimit} from './seriesLimits'

export function explainRepeat() {
  const {repeatExistingTitle, repeatExistingBody} = taskEditorCopy.alerts
  showAlert(repeatExistingTitle, repeatExistingBody)
}

export function explainSeriesLimit(limit: SeriesLimit) {
  const {alerts} = taskEditorCopy
  // Every limit but deadline gets the priority text, so a further SeriesLimit needs its own
  // branch.
  if (limit === 'deadline') showAlert(alerts.seriesDeadlineTitle, alerts.seriesDeadlineBody)
  else showAlert(alerts.seriesPriorityTitle, alerts.seriesPriorityBody)
}
