import type {DataStore} from '@/data/store/createDataStore'
import {simulate} from './simulate'

const giveNewKeys =
  (method: string) =>
  ({core}: DataStore) => {
    const {request} = core
    core.request = (path, options = {}) => {
      const headers = options.headers as Record<string, string> | undefined
      const key = options.method === method && headers?.['Idempotency-Key']
      return request(path, {
        ...options,
        ...(key && {headers: {...headers, 'Idempotency-Key': `${key} ${core.now()}`}}),
      })
    }
  }

/** Bugs that a store could have, the rule that they break, and a seed from which on that shows soon. */
const BUGS: [string, (store: DataStore) => void, RegExp, number?][] = [
  [
    'forgets a change that the service failed to take',
    ({modules: {outbox}}) => {
      outbox.recordOutboxFailure = id => outbox.removeOutboxItem(id)
    },
    /^R1: .* lost|^R5: /,
  ],
  ['gives a repeated create a new key', giveNewKeys('POST'), /^R2: the service has .* twice/],
  ['gives a repeated change a new key', giveNewKeys('PATCH'), /^R1: .* again, over a newer/, 46],
  [
    'believes anybody that a record is gone',
    ({core}) => {
      core.request = (path, options) => core.session().apiFetch(path, options)
    },
    /^R1: |^R5: /,
  ],
  [
    'goes on in the tab that was left',
    store => {
      store.rest = async () => {}
    },
    /^R1: |^R5: /,
  ],
]

test.each(BUGS)(
  'a store that %s is found out',
  async (_bug, plant, problem, first = 1) => {
    const problems: string[] = []
    for (
      let seed = first;
      seed < first + 60 && !problems.some(one => problem.test(one));
      seed += 1
    ) {
      problems.push(...(await simulate(seed, {plant})).problems)
    }
    expect(problems).toContainEqual(expect.stringMatching(problem))
  },
  120_000,
)
