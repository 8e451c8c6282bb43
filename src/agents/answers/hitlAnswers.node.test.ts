import type {TaskRunInputQuestion, TaskRunInputRequest} from '@/data/model/aiTypes'
import {
  appendDictatedText,
  EMPTY_TASK_RUN_INPUT_DRAFT,
  getTaskRunInputRequestMessage,
  hasTaskRunInput,
  isTaskRunQuestionMultiple,
  isTaskRunQuestionText,
  serializeTaskRunInput,
  type TaskRunInputDraft,
  toggleAnswerOption,
  toggleSkippedQuestion,
  setAnswerText,
} from './hitlAnswers'

const options = (...ids: (string | null)[]) => ids.map(id => ({id, label: `Option ${id}`}))

const question = (fields: Partial<TaskRunInputQuestion> = {}): TaskRunInputQuestion => ({
  id: 'q1',
  text: 'Which?',
  type: null,
  required: false,
  placeholder: null,
  allowSkip: true,
  multiple: null,
  allowMultiple: null,
  selectionMode: null,
  selectionType: null,
  options: options('o1', 'o2', 'o3'),
  ...fields,
})

const request = (...questions: TaskRunInputQuestion[]): TaskRunInputRequest => ({
  id: 'i1',
  type: null,
  message: null,
  text: null,
  prompt: null,
  title: null,
  freeResponsePlaceholder: null,
  questions,
})

const draft = (fields: Partial<TaskRunInputDraft> = {}): TaskRunInputDraft => ({
  ...EMPTY_TASK_RUN_INPUT_DRAFT,
  ...fields,
})

const answer = (selectedOptionId: string | null, text: string | null = null) => ({
  questionId: 'q1',
  selectedOptionId,
  text,
})

describe('the payload', () => {
  test.each<[string, Partial<TaskRunInputQuestion>, Partial<TaskRunInputDraft>, object[]]>([
    [
      'two selected options of a single choice: only the first one offered',
      {},
      {selectedOptionIds: {q1: ['o2', 'o1']}},
      [answer('o1')],
    ],
    [
      'several options with a comment: the comment goes with the first',
      {type: ' CheckBox '},
      {selectedOptionIds: {q1: ['o3', 'o1']}, questionTexts: {q1: ' both '}},
      [answer('o1', 'both'), answer('o3')],
    ],
    [
      'a text if no option can be selected',
      {options: options(null)},
      {questionTexts: {q1: 'mine'}},
      [answer(null, 'mine')],
    ],
    ['an option that the question doesn’t offer', {}, {selectedOptionIds: {q1: ['gone']}}, []],
    [
      'a skipped question that was answered before',
      {},
      {selectedOptionIds: {q1: ['o1']}, questionTexts: {q1: 'x'}, skippedQuestionIds: ['q1']},
      [],
    ],
  ])('%s', (_situation, asked, given, answers) => {
    expect(serializeTaskRunInput(request(question(asked)), draft(given)).answers).toEqual(answers)
  })

  test('lists skipped questions in the order of the request and ignores unknown ones', () => {
    const asked = request(question(), question({id: 'q2'}))
    const skipping = draft({skippedQuestionIds: ['q2', 'old', ' q1 ']})
    expect(serializeTaskRunInput(asked, skipping).skippedQuestionIds).toEqual(['q1', 'q2'])
  })

  test.each([
    ['blank texts', {questionTexts: {q1: '  '}, freeResponse: ' \n'}, false],
    ['a skipped question', {skippedQuestionIds: ['q1']}, true],
    ['a general answer', {freeResponse: 'Yes'}, true],
    ['an option', {selectedOptionIds: {q1: ['o1']}}, true],
  ])('whether %s can be sent', (_situation, given, canSend) => {
    expect(hasTaskRunInput(serializeTaskRunInput(request(question()), draft(given)))).toBe(canSend)
  })

  test.each([
    [4, true],
    [Number.NaN, false],
    [undefined, false],
  ])('contains revision %s: %s', (expectedRevision, isNamed) => {
    const payload = serializeTaskRunInput(request(), draft(), {expectedRevision})
    expect('expectedRevision' in payload).toBe(isNamed)
  })
})

test('detects the type of a question', () => {
  expect(isTaskRunQuestionText(question({type: 'Text'}))).toBe(true)
  expect(isTaskRunQuestionMultiple(question({type: 'text'}))).toBe(false)
  expect(isTaskRunQuestionMultiple(question({selectionMode: 'multi-select'}))).toBe(true)
  expect(isTaskRunQuestionText(question({type: 'choice', options: []}))).toBe(true)
  expect(isTaskRunQuestionText(question({type: 'choice'}))).toBe(false)
})

test('the message of a request is its first text that isn’t blank', () => {
  const asked = {...request(), prompt: ' ', message: ' Which city? ', title: 'Trip'}
  expect(getTaskRunInputRequestMessage(asked)).toBe('Which city?')
  expect(getTaskRunInputRequestMessage(null)).toBe('')
})

test('skipping a question keeps its answer, and answering it ends the skip', () => {
  const chosen = toggleAnswerOption(draft(), 'q1', 'o1', false)
  const skipped = toggleSkippedQuestion(chosen, 'q1')
  expect(skipped.selectedOptionIds.q1).toEqual(['o1'])
  expect(toggleSkippedQuestion(skipped, 'q1')).toEqual(chosen)
  expect(toggleAnswerOption(skipped, 'q1', 'o2', false)).toEqual(
    draft({selectedOptionIds: {q1: ['o2']}}),
  )
  expect(setAnswerText(skipped, 'q1', 'a').skippedQuestionIds).toEqual([])
})

test('adds and removes single options of a multiple choice', () => {
  const two = toggleAnswerOption(toggleAnswerOption(draft(), 'q1', 'o3', true), 'q1', 'o1', true)
  expect(two.selectedOptionIds.q1).toEqual(['o3', 'o1'])
  expect(toggleAnswerOption(two, 'q1', 'o3', true).selectedOptionIds.q1).toEqual(['o1'])
})

test('dictated text is added on a new line', () => {
  const first = appendDictatedText(draft({freeResponse: ' '}), ' Call the venue ')
  expect(first.freeResponse).toBe('Call the venue')
  expect(appendDictatedText(first, 'buy tickets').freeResponse).toBe('Call the venue\nbuy tickets')
  expect(appendDictatedText(first, '  ')).toBe(first)
})
