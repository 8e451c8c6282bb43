/*
 * Checks how the statuses of agent runs and of task help turn into a tone, a stage and a label,
 * and that the strips built from them open the right run. The tables call the pure functions
 * directly, one row per status or message. The last test renders the strips and presses them,
 * which covers the path from a run's data to its button.
 */
import {fireEvent, render, screen} from '@testing-library/react-native'
import type {TaskRun} from '@/data/model/aiTypes'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {
  getTaskHelpFooterLabel,
  getTaskHelpStage,
  getTaskHelpTone,
  isTaskHelpPending,
  isTaskHelpTerminal,
  normalizeTaskHelpStatus,
} from '../taskHelp/taskHelpStatus'
import {AgentExecutionFooter, HelpExecutionFooter} from './RunProgressFooter'
import {
  getTaskRunDetailStage,
  getTaskRunLabel,
  getTaskRunStage,
  getTaskRunTone,
} from './taskRunPresentation'

// The expected labels below are the English texts, so the language has to be fixed before the
// first test.
beforeAll(() => i18n.setLanguage('en'))

/**
 * Builds a run without a message, a question or a result. The fields are spread last and so
 * override the defaults.
 */
const run = (status: string, fields: Partial<TaskRun> = {}): TaskRun => ({
  id: 'run',
  taskId: 'task',
  agentId: 'agent',
  status,
  sequence: 1,
  publicMessage: null,
  cancelRequested: false,
  cancelReason: null,
  inputRequestId: null,
  inputRequest: null,
  noteId: null,
  resultEntityId: null,
  resultEntityType: null,
  resultUrl: null,
  ...fields,
})

// The statuses are read in any letter case. COMPLETED is the row where the two stages differ, 4 on
// the strip and 5 in the timeline. For a stopped run whose last status isn't a known stage, such
// as CANCELLED after UNKNOWN, both fall back to 2. PAUSED is no known status, so the last working
// status decides.
test.each([
  // status, last working status, tone, stage on the strip, row of the timeline
  ['QUEUED', null, 'ordinary', 0, 0],
  ['working', null, 'ordinary', 2, 2],
  ['COMPLETED', 'IMPROVING', 'completed', 4, 5],
  ['needs_review', 'reviewing', 'attention', 3, 3],
  ['FAILED', null, 'failure', 2, 2],
  ['CANCELLING', 'QUEUED', 'failure', 0, 0],
  ['CANCELLED', 'UNKNOWN', 'failure', 2, 2],
  ['UNKNOWN', null, 'ordinary', 0, 0],
  ['PAUSED', 'IMPROVING', 'ordinary', 4, 4],
])('a run that is %s after %s', (status, lastActiveStatus, tone, stage, row) => {
  const state = run(status, {lastActiveStatus})
  expect([getTaskRunTone(status), getTaskRunStage(state), getTaskRunDetailStage(state)]).toEqual([
    tone,
    stage,
    row,
  ])
})

// The limit of 120 characters is inclusive. 'Status is now final' passes because the pattern for
// technical messages also needs a verb such as 'changed' and a target state. A run that needs a
// review or is done ignores its message, even a readable one.
test.each([
  ['WORKING', '  Comparing three suppliers  ', 'Comparing three suppliers'],
  ['WORKING', 'Status is now final', 'Status is now final'],
  ['WORKING', 'x'.repeat(120), 'x'.repeat(120)],
  ['WORKING', 'x'.repeat(121), 'Collects information'],
  ['WORKING', 'Published to gateway', 'Collects information'],
  ['WORKING', 'Task.run failed', 'Collects information'],
  ['WORKING', 'run state has transitioned from QUEUED to PREPARING', 'Collects information'],
  ['NEEDS_REVIEW', 'Look at this', 'Your decision is needed'],
  ['COMPLETED', 'Look at this', 'Done'],
  ['PAUSED', null, 'Run status unknown'],
])('%s with the message “%s” reads “%s”', (status, publicMessage, label) => {
  expect(getTaskRunLabel(run(status, {publicMessage}))).toBe(label)
})

// The word 'constructor' is a property that plain objects inherit, so a careless table lookup
// would find a function there. It has to read as UNDERSTANDING, like the number 7, which isn't a
// string at all.
test.each([
  // status from the service, our status, tone, stage, is terminal, is pending
  [' Clarification ', 'WAITING_FOR_INPUT', 'attention', 0, false, false],
  ['needs_input', 'WAITING_FOR_INPUT', 'attention', 0, false, false],
  ['resolving_input', 'RESOLVING_INPUT', 'ordinary', 0, false, true],
  ['planning', 'PLANNING', 'ordinary', 1, false, true],
  ['success', 'READY', 'completed', 3, true, false],
  ['unavailable', 'FAILED', 'failure', 0, true, false],
  ['constructor', 'UNDERSTANDING', 'ordinary', 0, false, true],
  [7, 'UNDERSTANDING', 'ordinary', 0, false, true],
])('task help with the status “%s”', (word, status, tone, stage, isOver, isPending) => {
  const read = normalizeTaskHelpStatus(word)
  expect([read, getTaskHelpTone(read), getTaskHelpStage(read)]).toEqual([status, tone, stage])
  expect([isTaskHelpTerminal(read), isTaskHelpPending(read)]).toEqual([isOver, isPending])
  // For task help, the trimmed message wins in each of these statuses, even finished ones. A blank
  // message has to give way to some text of the status.
  expect(getTaskHelpFooterLabel(read, ' Almost there ')).toBe('Almost there')
  expect(getTaskHelpFooterLabel(read, ' ')).not.toBe('')
})

test('the progress strips open their runs, and a task without help has no strip', async () => {
  // Both strips write to one list, so the check covers the order of the presses and that the help
  // strip passes on its run's id.
  const opened: unknown[] = []
  await render(
    <ScreenFrame>
      <AgentExecutionFooter
        run={run('WORKING', {cancelRequested: true})}
        onPress={() => opened.push('run')}
      />
      <HelpExecutionFooter
        task={{helpRun: {id: 'help', status: 'ready'}}}
        onPress={id => opened.push(id)}
      />
      <HelpExecutionFooter task={{helpRun: null}} onPress={() => {}} />
    </ScreenFrame>,
  )
  const strips = screen.getAllByRole('button')
  for (const strip of strips) await fireEvent.press(strip)
  expect(opened).toEqual(['run', 'help'])
  // The run is still WORKING, so the text is that of the stage, but the requested cancellation
  // already gives it the failure colour.
  expect(screen.getByText('Collects information')).toHaveStyle({color: '#D05252'})
  // The name for screen readers joins the visible label with what a press does.
  expect(screen.getByRole('button', {name: 'Help is ready. Open task help'})).toBeOnTheScreen()
})
