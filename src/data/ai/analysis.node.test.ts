import {emptyAiState} from '../store/core'
import {
  getSnapshotAnalyses,
  type AnalysisStage,
  applyAnalysisEvent,
  readAnalysisEvent,
} from './analysisRuns'
import type {AiState} from '../model/aiTypes'

const today = {type: 'today'} as const
const home = {type: 'workspace', workspaceId: 'home'} as const

const tell = (state: AiState, stage: AnalysisStage, payload: object): AiState => {
  const event = readAnalysisEvent('plan', stage, {jobId: 'j', context: today, ...payload})
  return event ? {...state, ...applyAnalysisEvent(state, event)} : state
}

const queued = (id: string, context: typeof today | typeof home) => ({
  id,
  operation: 'plan' as const,
  context,
  status: 'queued',
  phase: null,
  summary: null,
  cards: [],
  error: null,
})

test('a job replaces its request, collects cards and stores its result', () => {
  let state: AiState = {
    ...emptyAiState(),
    runsById: {'request:1': queued('request:1', today), 'request:2': queued('request:2', home)},
  }
  state = tell(state, 'progress', {phase: 'generating'})
  expect(Object.keys(state.runsById)).toEqual(['request:2', 'j'])
  state = tell(state, 'card', {card: {id: 'c', text: 'a'}})
  state = tell(state, 'card', {card: {id: 'c', text: 'b'}})
  state = tell(state, 'summary', {summary: 'Soon'})
  expect(state.runsById.j).toMatchObject({
    status: 'running',
    phase: expect.any(String),
    summary: 'Soon',
    cards: [{text: 'b'}],
  })
  expect(tell(state, 'progress', {}).runsById.j!.phase).toBeNull()
  expect(tell(state, 'completed', {})).toBe(state)
  state = tell(state, 'completed', {result: {summary: 'Done'}})
  expect(state.runsById.j).toMatchObject({status: 'ready', summary: 'Done', cards: []})
  expect(state.analysesByKey['today:next']).toEqual({
    latestResult: {summary: 'Done'},
    staleReason: null,
  })
})

test('a snapshot replaces only the lists that it contains', () => {
  const analyses = [{operation: 'risks', context: home, result: {summary: 'None'}}, {}, null]
  expect(getSnapshotAnalyses({analyses})).toEqual({
    analysesByKey: {
      'workspace:home:risks': {latestResult: {summary: 'None'}, staleReason: null},
    },
  })
  expect(getSnapshotAnalyses({activeRuns: []})).toEqual({runsById: {}})
})
