import type {DataStore} from '@/data/store/createDataStore'
import {simulate} from './simulate'

/** Bugs that a store could have, and the rule that they break. */
const BUGS: [string, (store: DataStore) => void, RegExp][] = [
  [
    'forgets a change that the service failed to take',
    ({modules: {outbox}}) => {
      outbox.recordOutboxFailure = id => outbox.removeOutboxItem(id)
    },
    /^R1: .* lost|^R5: /,
  ],
  [
    'gives a repeated create a new key',
    ({core}) => {
      const {request} = core
      core.request = (path, options = {}) => {
        const headers = options.headers as Record<string, string> | undefined
        const key = headers?.['Idempotency-Key']
        return request(path, {
          ...options,
          ...(key && {headers: {'Idempotency-Key': `${key} ${core.now()}`}}),
        })
      }
    },
    /^R2: the service has .* twice/,
  ],
]

test.each(BUGS)(
  'a store that %s is found out',
  async (_bug, plant, problem) => {
    const problems: string[] = []
    for (let seed = 1; seed <= 20 && !problems.some(one => problem.test(one)); seed += 1) {
      problems.push(...(await simulate(seed, {plant})).problems)
    }
    expect(problems).toContainEqual(expect.stringMatching(problem))
  },
  60_000,
)
