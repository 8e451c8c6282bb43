import {createTestService} from '../../../service/testing'
import type {Workspace, WorkspacePhase} from '@/data/types'
import {addPhase, mergePhaseEdits, type PhaseFields} from './phaseChanges'

const fields: PhaseFields = {title: 'Next', dateType: 'week', datePhase: 1, plannedEnd: null}
const form = {fields, filled: {...fields, title: 'Last'}}
const now = new Date('2026-03-10T08:00:00.000Z')
const phase = (id: string, status: WorkspacePhase['status']): WorkspacePhase => ({
  id,
  title: id,
  status,
})

test.each([
  ['the first one is current', [], {status: 'current', enteredAt: now.toISOString()}],
  ['one after an open phase is planned', [phase('ph-0', 'current')], {status: 'planned'}],
  ['one after completed phases is current', [phase('ph-0', 'done')], {status: 'current'}],
])('of added phases, %s', (_rule, phases, expected) => {
  expect(addPhase(phases, fields, now).at(-1)).toMatchObject({title: 'Next', ...expected})
})

test('phases added offline on two devices are both kept', () => {
  const {request} = createTestService()
  const {id, phases} = request<Workspace>('POST', '/workspaces', {name: 'Ремонт'})
  const add = (title: string) =>
    request<Workspace>('PATCH', `/workspaces/${id}`, {
      phases: addPhase(phases ?? [], {...fields, title}),
    })
  add('Стены')
  expect(
    add('Полы')
      .phases?.map(({title}) => title)
      .sort(),
  ).toEqual(['Полы', 'Стены'])
})

test('an edit keeps changes that others made to the phase meanwhile', () => {
  const opened = {...phase('ph-0', 'current'), result: 'Plan'}
  const newest = [{...opened, status: 'done' as const, completedAt: now.toISOString()}]
  const [changed] = mergePhaseEdits(newest, opened, form)
  expect(changed).toMatchObject({title: 'Next', status: 'done', completedAt: now.toISOString()})
  expect(changed).not.toHaveProperty('result')
})

test('a field that only others edited keeps their value', () => {
  const opened = {...phase('ph-0', 'current'), result: 'Plan', plannedEnd: '2026-03-20'}
  const newest = [{...opened, title: 'Theirs', result: 'Theirs', plannedEnd: null}]
  const filled = {...fields, title: 'ph-0', result: 'Plan', plannedEnd: '2026-03-20'}
  const edited = {...filled, title: 'Ours'}
  expect(mergePhaseEdits(newest, opened, {fields: edited, filled})).toMatchObject([
    {title: 'Ours', result: 'Theirs', plannedEnd: null},
  ])
})

test('a phase without an ID is found after the project was reloaded', () => {
  const read = () => [{title: 'Walls'}, {title: 'Floors'}]
  const changed = mergePhaseEdits(read(), read()[1]!, form)
  expect(changed.map(({title}) => title)).toEqual(['Walls', 'Next'])
})

test('of two phases with the same ID, only the opened one changes', () => {
  const twins = [phase('ph-1', 'done'), phase('ph-1', 'current')]
  expect(mergePhaseEdits(twins, twins[1]!, form).map(({title}) => title)).toEqual(['ph-1', 'Next'])
})
