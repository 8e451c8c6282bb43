/** Operations on deadlines, event times and workspace phases. */
import type {CalendarEvent, Task, Workspace, WorkspacePhase} from '@/data/types'
import {toLocalDateInput} from '@/i18n/dates'
import type {Device} from './device'
import {
  type ConsistencyChecker,
  getRecordName,
  getPhaseFields,
  type Values,
} from './consistencyChecker'
import {
  pickWeighted,
  createUniqueFutureTime,
  type Operation,
  getEditableEvents,
  getEditableTasks,
  getEditableWorkspaces,
  pickRandom,
  type Random,
  type Scene,
} from './scene'

/**
 * Plans work in the simulation by setting deadlines, moving tasks and events, and naming workspace
 * phases. A record is picked from the device or passed in, a new value comes from the checker, and
 * the expected change is recorded before the device's update is awaited. That order lets the
 * checker know the value by the time the update runs. If there is no record to pick, nothing
 * changes and the returned log text says so.
 */
const setDeadline: Operation = async scene => {
  const {device, checker, random} = scene
  const task = pickRandom(getEditableTasks(device), random)
  if (!task) return 'finds nothing to plan'
  const deadline = createUniqueFutureTime(scene)
  checker.recordChange(device.name, task.id, {deadline})
  await device.data.updateTask({id: task.id, deadline, deadlineHasTime: true})
  return `sets the deadline of ${task.title} to ${deadline}`
}

export async function moveTask(scene: Scene, {id, title}: Task) {
  const {device, checker} = scene
  const scheduledAt = createUniqueFutureTime(scene)
  checker.recordChange(device.name, id, {scheduledAt})
  await device.data.updateTask({id, scheduledAt, scheduledHasTime: true})
  return `moves ${title} to ${scheduledAt}`
}

const moveSomeEvent: Operation = async scene => {
  const event = pickRandom(getEditableEvents(scene.device), scene.random)
  return event ? moveEvent(scene, event) : 'finds nothing to plan'
}

export async function moveEvent(scene: Scene, event: CalendarEvent) {
  const {device, checker} = scene
  // The seconds are dropped below, so times that differ only by seconds would become the same
  // minute. The number of another new value is therefore added as minutes: with 40 and 41, the
  // start is a day, 41 minutes and 40 seconds ahead before it is cut.
  const start = new Date(
    Date.parse(createUniqueFutureTime(scene)) + 60_000 * Number(checker.newValue('')),
  )
  start.setSeconds(0, 0)
  const name = getRecordName('event', event as unknown as Values)
  // The checker gets the UTC moment, the store a local date and clock. Both derive from the same
  // cut `start`, so they agree.
  checker.recordChange(device.name, name, {start: start.toISOString()})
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

const changePhases: Operation = async scene => {
  const workspace = pickRandom(getEditableWorkspaces(scene.device), scene.random)
  return workspace ? changePhase(scene, workspace) : 'finds nothing to plan'
}

/** Adds or renames a phase. */
async function changePhase({device, checker, random}: Scene, workspace: Workspace) {
  const title = checker.newValue('phase')
  const known = workspace.phases ?? []
  // Without known phases the pick is undefined, so a phase is added even if the draw says rename.
  const renamed = random() < 0.6 ? pickRandom(known, random) : undefined
  const phase: WorkspacePhase = {...renamed, id: renamed?.id ?? `id of ${title}`, title}
  const phases = renamed ? known.map(one => (one === renamed ? phase : one)) : [...known, phase]
  const name = getRecordName('workspace', workspace as unknown as Values)
  // Records only the changed phase, although the update sends the whole list.
  checker.recordChange(device.name, name, getPhaseFields([phase]))
  await device.data.updateWorkspace({id: workspace.id, phases})
  return `names ${phase.id} of ${workspace.name} ${title}`
}

/** Changes phases of the same workspace on both devices. */
export async function changeSameProject(
  devices: readonly Device[],
  random: Random,
  checker: ConsistencyChecker,
) {
  const [one, other] = devices.map(getEditableWorkspaces)
  const common = pickRandom(
    one!.filter(({id}) => other!.some(workspace => workspace.id === id)),
    random,
  )
  if (!common) return 'have no project in common'
  const done: string[] = []
  for (const device of devices) {
    // Each device edits its own copy of the workspace, because its phases may differ from the
    // other's.
    const workspace = getEditableWorkspaces(device).find(({id}) => id === common.id)!
    done.push(await changePhase({device, checker, random}, workspace))
  }
  return done.join(', ')
}

/**
 * The weights add up to 10. A draw of 0.5 leaves 5, then 1 after the first entry and -2 after the
 * second, which picks `moveSomeEvent`.
 */
const PLANS = [
  [4, setDeadline],
  [3, moveSomeEvent],
  [3, changePhases],
] as const

export const runPlanningOperation: Operation = scene => pickWeighted(PLANS, scene.random)(scene)
