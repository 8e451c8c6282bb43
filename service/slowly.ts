import type {Slowly} from './types'

/** Thrown in a transaction that needs slow work done first. After it the request can be tried again. */
export class WorkAhead extends Error {
  constructor(readonly work: () => Promise<void>) {
    super('Something slow has to be done first')
    this.name = 'WorkAhead'
  }
}

/** For callers that can't wait, such as tests and the writing of the demo. */
export const atOnce: Slowly = (_name, {instantly}) => instantly()

/** For one request that is tried until nothing slow is left to do. */
export function createSlowly(): Slowly {
  const done = new Map<string, unknown>()
  return <Result>(name: string, {besideOthers}: {besideOthers: () => Promise<Result>}) => {
    if (done.has(name)) return done.get(name) as Result
    throw new WorkAhead(async () => void done.set(name, await besideOthers()))
  }
}
