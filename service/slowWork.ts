import type {RunSlowWork} from './types'

/**
 * Thrown out of a transaction that needs the result of slow work. The request is retried when the work is
 * done.
 */
export class SlowWorkPending extends Error {
  constructor(readonly work: () => Promise<void>) {
    super('Something slow has to be done first')
    this.name = 'SlowWorkPending'
  }
}

/** For callers that can't wait, such as tests and the demo data. */
export const runSlowWorkSync: RunSlowWork = (_name, {runSync}) => runSync()

/** Stores the results of slow work for one request, which is retried until all of them are available. */
export function createSlowWorkRunner(): RunSlowWork {
  const done = new Map<string, unknown>()
  return <Result>(name: string, {runAsync}: {runAsync: () => Promise<Result>}) => {
    if (done.has(name)) return done.get(name) as Result
    throw new SlowWorkPending(async () => void done.set(name, await runAsync()))
  }
}
