import {INJECTED_BUGS} from './injectedBugs'
import {simulate} from './simulate'

/** One seed in fifty shows the rarest bug, and other seeds do after every change of the store. */
const SEEDS = 400

test.each(INJECTED_BUGS)(
  'the simulation detects a store that %s',
  async (_bug, injectBug, problem, first = 1) => {
    const problems: string[] = []
    for (let seed = first; seed < first + SEEDS; seed += 1) {
      problems.push(...(await simulate(seed, {injectBug})).problems)
      if (problems.some(one => problem.test(one))) break
    }
    expect(problems).toContainEqual(expect.stringMatching(problem))
  },
)
