import {findApiStepKey, isAiStep, normalizeOnboarding} from './record'
import {getTutorialStepDestination} from './tutorialStepDestination'

const keysOf = (steps: unknown) => normalizeOnboarding({steps})?.steps.map(step => step.stepKey)

test.each([
  [
    'steps in order, those without a place last',
    [{key: 'b', order: 2}, {key: 'z'}, {key: 'c'}, {key: 'a', order: 1}],
    ['a', 'b', 'c', 'z'],
  ],
  ['an older name of the key', [{stepKey: ' note '}], ['note']],
  ['both names', [{key: 'note', stepKey: 'other'}], ['note']],
  ['what is no step', [{key: '  '}, null, 'note', {title: 'Note'}], []],
  ['no list', {key: 'note'}, undefined],
])('%s', (_situation, steps, expected) => {
  expect(keysOf(steps)).toEqual(expected)
})

test.each([
  ['project', ['ai_project', 'note'], 'ai_project'],
  ['project', ['ai_project', 'project'], 'project'],
  ['smartCapture', ['smart_capture'], 'smart_capture'],
  ['note', ['smart_capture'], 'note'],
])('%s among %j is %s', (key, there, expected) => {
  const steps = normalizeOnboarding({steps: there.map(name => ({key: name}))})!.steps
  expect(findApiStepKey(steps, key)).toBe(expected)
})

test.each([
  ['ai_project', true, {open: 'project'}],
  ['project', false, {open: 'project'}],
  ['smartCapture', true, {open: 'quickCreate', flow: 'capture'}],
  ['call_recording', false, {open: 'quickCreate', flow: 'capture'}],
  ['calendar_event', false, {open: 'quickCreate', flow: 'event'}],
  ['create_note', false, {open: 'quickCreate', flow: 'note'}],
  ['ai_day_plan', true, {open: 'dayPlan'}],
  ['manual_task', false, {open: 'quickCreate', flow: 'task'}],
  ['quick_actions', false, {open: 'route', path: '/tasks'}],
  ['project_manager', false, {open: 'route', path: '/ai'}],
  ['ai_pm', true, {open: 'route', path: '/ai'}],
  ['something_new', false, undefined],
])('%s: needs AI %s, begins at %j', (key, needsAi, start) => {
  expect(isAiStep(key)).toBe(needsAi)
  expect(getTutorialStepDestination(key)).toEqual(start)
})
