/** When things shall happen: deadlines, the hours of events and the phases of projects. */
import type {WorkspacePhase} from '@/data/types'
import {toLocalDateInput} from '@/i18n/dates'
import {nameOf, phaseFields, type Values} from './ledger'
import {
  choose,
  inAWhile,
  type Operation,
  ordinaryEvents,
  ordinaryTasks,
  ownWorkspaces,
  pick,
} from './scene'

const setDeadline: Operation = async scene => {
  const {device, ledger, random} = scene
  const task = pick(ordinaryTasks(device), random)
  if (!task) return 'finds nothing to plan'
  const deadline = inAWhile(scene)
  ledger.change(device.name, task.id, {deadline})
  await device.data.updateTask({id: task.id, deadline, deadlineHasTime: true})
  return `sets the deadline of ${task.title} to ${deadline}`
}

const moveEvent: Operation = async scene => {
  const {device, ledger, random} = scene
  const event = pick(ordinaryEvents(device), random)
  if (!event) return 'finds nothing to plan'
  const start = new Date(Date.parse(inAWhile(scene)) + 60_000 * Number(ledger.newValue('')))
  start.setSeconds(0, 0)
  const name = nameOf('event', event as unknown as Values)
  ledger.change(device.name, name, {start: start.toISOString()})
  const clock = start.toTimeString().slice(0, 5)
  await device.data.updateEvent({
    id: event.id,
    date: toLocalDateInput(start),
    start: clock,
    end: clock,
    allDay: false,
  })
  return `moves ${event.title} to ${start.toISOString()}`
}

/** A new phase, or another name for one. */
const changePhases: Operation = async scene => {
  const {device, ledger, random} = scene
  const workspace = pick(ownWorkspaces(device), random)
  if (!workspace) return 'finds nothing to plan'
  const title = ledger.newValue('phase')
  const known = workspace.phases ?? []
  const renamed = random() < 0.6 ? pick(known, random) : undefined
  const phase: WorkspacePhase = {...renamed, id: renamed?.id ?? `id of ${title}`, title}
  const phases = renamed ? known.map(one => (one === renamed ? phase : one)) : [...known, phase]
  const name = nameOf('workspace', workspace as unknown as Values)
  ledger.change(device.name, name, phaseFields([phase]))
  await device.data.updateWorkspace({id: workspace.id, phases})
  return `names ${phase.id} of ${workspace.name} ${title}`
}

const PLANS = [
  [4, setDeadline],
  [3, moveEvent],
  [3, changePhases],
] as const

export const plan: Operation = scene => choose(PLANS, scene.random)(scene)
