import type {RunSlowWork} from './types'

/** Thrown in a transaction that needs slow work done first. After it the request can be tried again. */
export class SlowWorkPending extends Error {
  constructor(readonly work: () => Promise<void>) {
    super('Something slow has to be done first')
    this.name = 'WorkAhead'
  }
}

/** For callers that can't wait, such as tests and the writing of the demo. */
export const runSlowWorkSync: RunSlowWork = (_name, {runSync}) => runSync()

/** For one request that is tried until nothing slow is left to do. */
export function createSlowWorkRunner(): RunSlowWork {
  const done = new Map<string, unknown>()
  return <Result>(name: string, {runAsync}: {runAsync: () => Promise<Result>}) => {
    if (done.has(name)) return done.get(name) as Result
    throw new SlowWorkPending(async () => void done.set(name, await runAsync()))
  }
}
