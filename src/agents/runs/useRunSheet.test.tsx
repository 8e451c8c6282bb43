/*
 * Tests the useRunSheet hook on its own, with a fake data source and without any sheet on the
 * screen. openSheet mounts the hook and returns helpers that type and send an answer, change the
 * props, unmount or mount again. Requests stay open until the test settles them through calls, so
 * a test can change the run or close the sheet between sending and the reply. Most tests follow
 * that order: send, change what is shown, settle the request, then look at the draft, the error or
 * onClose.
 */
import {act, renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {ApiError} from '@/auth/api/errors'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import type {TaskRun, TaskRunInputRequest} from '@/data/model/aiTypes'
import {DataContext, type DataSource} from '@/data/context'
import type {Task} from '@/data/types'
import * as alerts from '@/platform/alerts'
import {taskRunCopy} from './copy'
import {useRunSheet} from './useRunSheet'

/**
 * Replaces the real alert for the whole file, so that a failed answer doesn't open a dialog during
 * the tests.
 */
const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})

/**
 * The id is what tells two questions apart here. The list of questions is empty, so the tests type
 * only into the free response.
 */
const asking = (id: string) => ({id, questions: []}) as unknown as TaskRunInputRequest
const makeRun = (fields: Partial<TaskRun>) =>
  ({id: 'run', taskId: 'task', status: 'NEEDS_INPUT', sequence: 1, ...fields}) as TaskRun

/** Renders the hook with requests that the test resolves. */
async function openSheet(run = makeRun({inputRequest: asking('first')}), userId?: string) {
  // Fetching the run again yields null unless a test sets another result.
  const hydrateTaskRun = jest.fn(async (): Promise<TaskRun | null> => null)
  // Each call of openSheet makes a new source, while openAgain reuses the one of its sheet. The
  // tests use the first for a restart of the app and the second for reopening a sheet.
  const source = {get: () => ({hydrateTaskRun}), subscribe: () => () => {}} as unknown as DataSource
  const user = userId ? {id: userId} : null
  const wrapper = ({children}: {children: ReactNode}) => (
    <AuthContext value={{user} as AuthContextValue}>
      <DataContext value={source}>{children}</DataContext>
    </AuthContext>
  )
  const onClose = jest.fn()
  // Holds the requests in the order they were made, so calls[0] is the first one, whichever
  // callback made it.
  const calls: PromiseWithResolvers<TaskRun | null>[] = []
  const call = () => {
    calls.push(Promise.withResolvers())
    return calls.at(-1)!.promise
  }
  const props = {
    visible: true,
    task: {id: 'task'} as Task,
    run,
    agent: null,
    onClose,
    onSubmitInput: call,
    onCancel: call,
    onOpenResult: () => {},
    onRetry: call,
  }
  const open = () => renderHook(useRunSheet, {initialProps: props, wrapper})
  const view = await open()
  // Reads the result anew each time, because a render replaces it. A value kept from before would
  // hold an old draft and old callbacks.
  const sheet = () => view.result.current
  return {
    sheet,
    calls,
    onClose,
    hydrateTaskRun,
    // Typing and sending are two separate steps, so the hook has rendered the new draft before
    // send is taken from it. The request is still open afterwards.
    answer: async () => {
      await act(() => sheet().editDraft(draft => ({...draft, freeResponse: 'Да'})))
      await act(() => sheet().send())
    },
    // Starts from the first props each time, so a change made by an earlier call is lost unless it
    // is passed again.
    show: (next: Partial<typeof props>) => view.rerender({...props, ...next}),
    close: view.unmount,
    openAgain: async () => (await open()).result.current,
  }
}

// The columns are the case, the props that change while the answer is on its way, the reply, and
// how often the sheet closes. A reply that still asks 'first', the question just answered, closes
// the sheet, but one that asks 'second' keeps it open.
test.each([
  ['the agent continues', {}, makeRun({status: 'WORKING', inputRequest: null}), 1],
  [
    'the reply still contains the answered question',
    {},
    makeRun({inputRequest: asking('first')}),
    1,
  ],
  ['the reply contains another question', {}, makeRun({inputRequest: asking('second')}), 0],
  [
    'the next question arrived earlier over the socket',
    {run: makeRun({inputRequest: asking('second'), sequence: 2})},
    makeRun({status: 'WORKING', inputRequest: null}),
    0,
  ],
  [
    'another device cancelled the run',
    {run: makeRun({status: 'CANCELLED', inputRequest: null, sequence: 2})},
    makeRun({status: 'WORKING', inputRequest: null}),
    0,
  ],
  ['another task is shown by then', {task: {id: 'other'} as Task}, null, 0],
  ['the sheet has been closed by then', {visible: false}, null, 0],
])(
  'a sent answer closes the sheet, unless there is more to see: %s',
  async (_when, next, reply, closed) => {
    const {answer, calls, show, onClose} = await openSheet()
    await answer()
    // The new props must arrive before the reply, because the hook has to judge the reply by what
    // is shown at that moment.
    await show(next)
    await act(async () => calls[0]!.resolve(reply))
    expect(onClose).toHaveBeenCalledTimes(closed)
  },
)

test('a failed answer keeps the typed text, and its error isn’t shown for the next question', async () => {
  const {sheet, answer, calls, show, hydrateTaskRun} = await openSheet()
  await answer()
  await act(async () => calls[0]!.reject(new Error('TypeError')))
  // The empty error means that the attempt failed without a text for the user. The word
  // 'TypeError' must not reach the screen.
  expect(sheet()).toMatchObject({error: '', isBusy: false, draft: {freeResponse: 'Да'}})
  // A failed answer also fetches the run, since the question may have been closed in the meantime.
  expect(hydrateTaskRun).toHaveBeenCalledTimes(1)

  await answer()
  // The first question's request is still open here, yet the second question starts with an empty
  // draft and isn't busy.
  await show({run: makeRun({inputRequest: asking('second')})})
  expect(sheet()).toMatchObject({error: null, isBusy: false, draft: {freeResponse: ''}})
  // The late failure belongs to a question that is no longer shown, so it must not appear as an
  // error of the new one.
  await act(async () => calls[1]!.reject(new Error('TypeError')))
  expect(sheet().error).toBeNull()
})

test('an answer that arrives too late shows an alert, although its question is closed', async () => {
  const {answer, calls, hydrateTaskRun} = await openSheet()
  // Set before the answer is sent, so that the fetch after the failure finds a run that has moved
  // on.
  hydrateTaskRun.mockResolvedValue(makeRun({status: 'WORKING', inputRequest: null}))
  const message = 'The agent is no longer waiting for this answer'
  await answer()
  await act(async () => calls[0]!.reject(new ApiError(409, message, {message})))
  expect(showAlert).toHaveBeenCalledWith(taskRunCopy.submitFailed, message)
})

test('an unsent answer is restored when the sheet opens again, a sent one isn’t', async () => {
  const first = await openSheet()
  await act(() => first.sheet().editDraft(draft => ({...draft, freeResponse: 'Да'})))
  await first.close()
  expect((await first.openAgain()).draft.freeResponse).toBe('Да')

  const second = await openSheet()
  await second.answer()
  // A reply of null counts as accepted as well, so the draft is dropped.
  await act(async () => second.calls[0]!.resolve(null))
  await second.close()
  expect((await second.openAgain()).draft.freeResponse).toBe('')

  // This request never settles. Sending alone must not drop the draft, or the text would be lost
  // if the request failed.
  const third = await openSheet()
  await third.answer()
  await third.close()
  expect((await third.openAgain()).draft.freeResponse).toBe('Да')
})

test('an unsent answer survives a restart even if its sheet was closed, an accepted one doesn’t', async () => {
  // The same user id with a new data source each time, so the draft can't come from the source's
  // memory.
  const start = () => openSheet(undefined, 'anna')
  const first = await start()
  await act(() => first.sheet().editDraft(draft => ({...draft, freeResponse: 'Да'})))
  await first.close()

  const second = await start()
  expect(second.sheet().draft.freeResponse).toBe('Да')
  await act(() => second.sheet().send())
  // The sheet closes before the reply arrives, so the stored draft has to be dropped although the
  // hook is no longer mounted.
  await second.close()
  await act(async () => second.calls[0]!.resolve(null))
  expect((await start()).sheet().draft.freeResponse).toBe('')
})

test('an answer sent during dictation waits for the last words', async () => {
  const {sheet, calls} = await openSheet()
  expect(sheet().canSend).toBe(false)
  const speech = Promise.withResolvers<boolean>()
  await act(() => sheet().reportSpeech(() => speech.promise))
  // The draft is still empty. Dictation in progress is enough to allow sending, because its words
  // are yet to come.
  expect(sheet().canSend).toBe(true)
  await act(() => sheet().send())
  // The hook is already busy, but it makes no request until the dictation has finished.
  expect([sheet().isBusy, calls.length]).toEqual([true, 0])
  // The last words enter the draft before the promise resolves. The request has to use this draft
  // and not the empty one from the moment of the tap.
  await act(async () => {
    sheet().editDraft(draft => ({...draft, freeResponse: 'Да'}))
    sheet().reportSpeech(null)
    speech.resolve(true)
  })
  expect(calls).toHaveLength(1)
})

test('two quick taps start one run', async () => {
  const {sheet, calls, onClose} = await openSheet(makeRun({status: 'FAILED'}))
  // Both calls run before the next render and come from the same result, so a flag that is only
  // read from the rendered state would still be unset for the second.
  await act(() => {
    sheet().restart()
    sheet().restart()
  })
  expect(calls).toHaveLength(1)
  await act(async () => calls[0]!.resolve(null))
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a waiting run without a question is fetched again once per state', async () => {
  const waiting = {status: 'NEEDS_REVIEW', inputRequest: null}
  const {show, hydrateTaskRun} = await openSheet(makeRun(waiting))
  // A new object with the same sequence is the same state and causes no fetch. Only the higher
  // sequence below does, which keeps a run that still lacks its question from being fetched on
  // each render.
  await show({run: makeRun(waiting)})
  expect(hydrateTaskRun).toHaveBeenCalledTimes(1)
  await show({run: makeRun({...waiting, sequence: 2})})
  expect(hydrateTaskRun).toHaveBeenCalledTimes(2)
})
