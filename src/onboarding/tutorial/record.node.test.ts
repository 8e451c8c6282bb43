import {findApiStepKey, isAiStep, normalizeOnboarding} from './record'
import {getTutorialStepDestination} from './tutorialStepDestination'

const keysOf = (steps: unknown) => normalizeOnboarding({steps})?.steps.map(step => step.stepKey)

test.each([
  [
    'steps are sorted by order; those without one come last',
    [{key: 'b', order: 2}, {key: 'z'}, {key: 'c'}, {key: 'a', order: 1}],
    ['a', 'b', 'c', 'z'],
  ],
  ['stepKey is accepted instead of key', [{stepKey: ' note '}], ['note']],
  ['key is preferred to stepKey', [{key: 'note', stepKey: 'other'}], ['note']],
  ['invalid steps are dropped', [{key: '  '}, null, 'note', {title: 'Note'}], []],
  ['a missing list', {key: 'note'}, undefined],
])('%s', (_situation, steps, expected) => {
  expect(keysOf(steps)).toEqual(expected)
})

test.each([
  ['project', ['ai_project', 'note'], 'ai_project'],
  ['project', ['ai_project', 'project'], 'project'],
  ['smartCapture', ['smart_capture'], 'smart_capture'],
  ['note', ['smart_capture'], 'note'],
])('the API key of %s among %j is %s', (key, there, expected) => {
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
])('%s: needs AI: %s, destination: %j', (key, needsAi, destination) => {
  expect(isAiStep(key)).toBe(needsAi)
  expect(getTutorialStepDestination(key)).toEqual(destination)
})
