/**
 * Prepares a call. The local service has no AI, so the result is built from the account's tasks and events.
 */
import type {RequestContext, ServiceModule, ServiceLocale} from '../types'
import {stringOrEmpty} from '../payload'
import {requireReadableRecord, requireAiConsent} from './access'
import type {Fields} from './table'
import {listTasks} from './tasks'
import {findPerson} from './recordSerializers'

const MAX_TASKS = 3

const copy = {
  ru: {
    sample: 'Это пример: локальный сервис готовит к звонку без ИИ, по вашим задачам и событиям.',
    people: (names: string) => `Участвуют: ${names}.`,
    goal: 'Чего каждый ждёт от этого звонка',
    task: (title: string) => `Как идёт задача «${title}»`,
    questions: ['Что изменилось с прошлого разговора?', 'Что мешает двигаться дальше?'],
    decisions: ['Кто и что делает дальше', 'Когда созвониться в следующий раз'],
  },
  en: {
    sample: 'This is a sample: the local service has no AI and goes by your tasks and events.',
    people: (names: string) => `Taking part: ${names}.`,
    goal: 'What everyone expects from this call',
    task: (title: string) => `How “${title}” is going`,
    questions: ['What has changed since you last spoke?', 'What is in the way?'],
    decisions: ['Who does what next', 'When to talk again'],
  },
  es: {
    sample: 'Es un ejemplo: el servicio local no usa IA y se guía por tus tareas y eventos.',
    people: (names: string) => `Participan: ${names}.`,
    goal: 'Qué espera cada uno de esta llamada',
    task: (title: string) => `Cómo va la tarea «${title}»`,
    questions: ['¿Qué ha cambiado desde la última conversación?', '¿Qué impide avanzar?'],
    decisions: ['Quién hace qué a continuación', 'Cuándo volver a hablar'],
  },
} satisfies Record<ServiceLocale, unknown>

/** Returns the event's fields. An occurrence without a record of its own has those of its series. */
function findCall(context: RequestContext): Fields {
  const id = context.params.id!
  const seriesId = /^virtual:([^:]+):/.exec(id)?.[1]
  const record = seriesId
    ? requireReadableRecord(context, 'eventSeries', seriesId)
    : requireReadableRecord(context, 'event', id)
  return {...record.fields, workspaceId: record.workspaceId}
}

function prepareCall(context: RequestContext) {
  requireAiConsent(context)
  const {description, attendees, workspaceId} = findCall(context)
  const texts = copy[context.locale]
  const names = (Array.isArray(attendees) ? attendees : []).flatMap(
    userId => findPerson(context.db, userId as string)?.name ?? [],
  )
  const tasks = workspaceId
    ? listTasks(context).filter(
        task => task.workspaceId === workspaceId && task.status !== 'completed' && !task.parentId,
      )
    : []
  return {
    brief: [
      texts.sample,
      stringOrEmpty(description).trim(),
      names.length > 0 ? texts.people(names.join(', ')) : '',
    ]
      .filter(Boolean)
      .join('\n'),
    discussionPoints: [
      texts.goal,
      ...tasks.slice(0, MAX_TASKS).map(task => texts.task(stringOrEmpty(task.title))),
    ],
    questions: texts.questions,
    expectedDecisions: texts.decisions,
  }
}

export const callPreparation: ServiceModule = {
  routes: [{method: 'POST', path: '/calendar/events/:id/prepare', handle: prepareCall}],
}
