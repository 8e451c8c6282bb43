import type {WorkspacePhase} from '@/data/types'
import {getDateTimeLocale} from '@/i18n/locale'
import {workspacesCopy} from '../copy'
import {getPhaseScheduleLabel} from '../phaseSchedule'

/** Returns a label such as "week 2", which is displayed in capitals. */
export const getPhaseUnitLabel = ({dateType, datePhase}: WorkspacePhase): string =>
  `${typeof dateType === 'string' ? dateType : 'week'} ${datePhase || 1}`

export const getPhaseTitle = ({title}: WorkspacePhase): string =>
  title || workspacesCopy.defaults.newPhase

export const getPhaseDates = (phase: WorkspacePhase, plannedStart: string | null): string =>
  getPhaseScheduleLabel(phase, getDateTimeLocale(), plannedStart)
