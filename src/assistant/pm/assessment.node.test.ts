/*
 * Checks the helpers that turn a PM assessment into sorted cards, phase lines, progress figures
 * and list rows, along with the card colours and the SVG phase curve. Most tests are tables of
 * input and expected output, and many rows hold impossible numbers or missing fields, because the
 * helpers must fall back instead of failing. The last test runs malformed service replies through
 * the normalizer first and then through the display helpers, so it covers both together.
 */
import {normalizePmPortfolioResult} from '@/data/ai/pmReplies'
import type {PmPortfolioProject} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {
  currentPhaseIndex,
  getPhaseLine,
  getPhaseProgress,
  sortProjectsByUrgency,
  buildRiskRows,
  type ShownAssessment,
} from './assessment'
import {getPmWorkspaceCardTone} from './cardTone'
import {getPhaseCurvePath} from './getPhaseCurvePath'

// The expected texts below are English literals, so the language must be set before the first
// test.
beforeAll(() => i18n.setLanguage('en'))

test('the most urgent projects come first, and equal ones keep their order', () => {
  const workspaces = ['a', 'b', 'c', 'd'].map(id => ({id}) as Workspace)
  const entry = (workspaceId: string, status: string): PmPortfolioProject => ({
    workspaceId,
    assessment: {status},
  })
  // Project b appears twice and its later entry, blocked, must win. The entry for gone matches no
  // workspace and must not produce a card.
  const entries = [
    entry('b', 'on_track'),
    entry('b', 'blocked'),
    entry('c', 'on_track'),
    entry('d', 'blocked'),
    entry('gone', 'blocked'),
  ]
  // b and d are both blocked and keep their workspace order. Project a has no entry and ranks
  // behind c, which is on track.
  expect(sortProjectsByUrgency(workspaces, entries).map(({workspace}) => workspace.id)).toEqual([
    'b',
    'd',
    'c',
    'a',
  ])
})

// A position beyond the total, or a total given as a string, drops the numbers but keeps the
// title.
test.each([
  [undefined, 'I have not looked at this project yet.'],
  [{}, 'The phase is not determined yet'],
  [{currentPhase: {title: 'Walls', position: 2, total: 5}}, 'Phase 2 of 5 · Walls'],
  [{currentPhase: {title: 'Walls', position: 6, total: 5}}, 'Current phase · Walls'],
  [{currentPhase: {title: 'Walls', position: 2, total: '5'}}, 'Current phase · Walls'],
  [{currentPhase: {}}, 'Current phase · No phase set'],
])('%j reads "%s"', (assessment, line) => {
  expect(getPhaseLine(assessment)).toBe(line)
})

// An explicit progress wins over the position: 50 stays 50 although 6 of 5 is invalid. Without it,
// 2 of 5 gives 40 percent.
test.each([
  [{progress: 66.6}, {percent: 67, label: 'Phase progress', phasePosition: null}],
  [{progress: 140}, {percent: 100}],
  [{progress: -3}, {percent: 0}],
  [
    {position: 2, total: 5},
    {percent: 40, label: 'Route progress', phasePosition: {position: 2, total: 5}},
  ],
  [
    {progress: 50, position: 6, total: 5},
    {percent: 50, phasePosition: null},
  ],
])('the progress of %j', (phase, progress) => {
  expect(getPhaseProgress(phase)).toMatchObject(progress)
})

test.each([{position: 6, total: 5}, {}, null])('%j has no progress', phase => {
  expect(getPhaseProgress(phase)).toBeNull()
})

/**
 * The id takes precedence over the position: c is at index 2 even though position 1 would give 0.
 * An unknown id falls back to the position, so position 2 gives index 1.
 */
const phases = [{id: 'a'}, {id: 'b'}, {id: 'c'}]
test.each([
  [{id: 'c', position: 1}, 2],
  [{id: 'gone', position: 2}, 1],
  [{position: 0}, -1],
  [{position: 4}, -1],
  [null, -1],
])('%j is the phase at %i', (phase, index) => {
  expect(currentPhaseIndex(phases, phase)).toBe(index)
})

// The empty risk must be skipped in favour of the text, not shown as an empty title.
test('a risk without a text gets a default title', () => {
  const risks = [{risk: '', text: 'Late', why: 'Rain'}, {}]
  expect(buildRiskRows({risks})).toMatchObject([
    {title: 'Late', description: 'Rain'},
    {title: 'Risk not specified'},
  ])
})

// A colour without its hash sign and with spaces around it still counts, while #abcd and colour
// names fall back to the default.
test.each([
  [
    {color: '#3565d8', bgColor: '#e7eefc', borderColor: '#bfd0ff'},
    {background: '#edf2fc', border: '#bfd0ff', divider: '#c6d3f1'},
  ],
  [{}, {background: '#f7ebde', border: '#edd3b8', divider: '#efd8c0'}],
  [{color: ' 3565d8 '}, {background: '#e3e9f6', border: '#becdf0', divider: '#c6d3f1'}],
  [{color: '#abcd', bgColor: 'white'}, {background: '#f7ebde'}],
])('a card of %j', (workspace, tone) => {
  expect(getPmWorkspaceCardTone(workspace)).toMatchObject(tone)
})

test('the curve between two stops bends upwards', () => {
  // The regular expression cuts decimals after two digits without rounding, so 41.666… becomes
  // 41.66.
  expect(getPhaseCurvePath(2).replaceAll(/(\.\d\d)\d+/g, '$1')).toBe(
    'M 25 42 C 41.66 35 58.33 35 75 42',
  )
  expect(getPhaseCurvePath(1)).toBe('M 50 42')
})

test('an assessment with invalid values can still be shown', () => {
  const assessment = {
    status: 'slow',
    headline: 'Rain',
    explanation: 'It rains',
    currentPhase: {id: 'a', title: 'Walls', position: 1, total: 2},
    risks: [{risk: 'Water', reason: 'Rain'}],
  }
  const entry = {workspaceId: 'home', assessment}
  const home = {id: 'home', name: 'Home'}
  // The object with a length looks like an array but isn't one, which catches checks that test the
  // length alone.
  for (const odd of [null, 7, true, 'x', [], [null, 7], {}, [{}], {length: 3}]) {
    const opinions = [
      ...Object.keys(assessment).map(name => ({...assessment, [name]: odd})),
      {...assessment, currentPhase: {...assessment.currentPhase, title: odd}},
      {...assessment, risks: [{risk: odd, text: odd, why: odd}]},
      odd,
    ]
    // Each odd value stands in for the whole entry, the whole assessment, each of its fields in
    // turn, and the nested title and risk texts.
    const entries = [odd, ...opinions.map(opinion => ({...entry, assessment: opinion}))]
    for (const one of entries) {
      const {projects} = normalizePmPortfolioResult({projects: [one]})
      const [card] = sortProjectsByUrgency([home], projects)
      // An object put into a text would read as [object Object].
      expect(getPhaseLine(card!.entry?.assessment)).not.toContain('object')
      const {headline, explanation, ...rest} = (card!.entry?.assessment ?? {}) as ShownAssessment
      const shown = [headline, explanation, ...buildRiskRows(rest).map(({title}) => title)]
      // A missing text is fine here; any other value that isn't a string would fail.
      expect(shown.every(text => typeof (text ?? '') === 'string')).toBe(true)
    }
  }
})
