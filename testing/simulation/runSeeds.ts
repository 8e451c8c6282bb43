/** Runs seeds in parallel, with one process per core. */
import {type ChildProcess, fork} from 'node:child_process'
import {readFileSync} from 'node:fs'
import {availableParallelism} from 'node:os'
import {join} from 'node:path'
import type {Result} from '../../scripts/command'
import type {Run} from './simulate'
import type {SimulationJob} from './worker'

/** Much longer than the slowest run takes on a busy machine. */
const TIMEOUT_MS = 1_200_000

const folder = join(process.cwd(), 'testing')

const startWorker = () =>
  fork(join(folder, 'simulation/worker.ts'), {
    execArgv: [
      '--disable-warning=ExperimentalWarning',
      '--import',
      'tsx',
      '--import',
      join(folder, 'registerStubs.mjs'),
    ],
    env: {...process.env, TZ: 'Europe/Berlin'},
  })

/** The result of a run that hangs or crashes. */
const createFailedRun = (seed: number, problem: string): Run => ({
  seed,
  faults: [],
  problems: [problem],
  trace: [],
  digest: '',
})

function runJob(worker: ChildProcess, job: SimulationJob) {
  return new Promise<Run>(resolve => {
    const finish = (run: Run) => {
      clearTimeout(timer)
      worker.removeAllListeners()
      resolve(run)
    }
    const timer = setTimeout(
      () => finish(createFailedRun(job.seed, 'The run timed out')),
      TIMEOUT_MS,
    )
    worker.once('message', message => finish(message as Run))
    worker.once('exit', code => finish(createFailedRun(job.seed, `Its process ended with ${code}`)))
    worker.send(job)
  })
}

function createRunner() {
  let worker: ChildProcess | undefined
  const stop = () => {
    worker?.kill('SIGKILL')
    worker = undefined
  }
  return {
    stop,
    async run(job: SimulationJob): Promise<Run> {
      const run = await runJob((worker ??= startWorker()), job)
      if (!run.digest) stop()
      return run
    },
  }
}

/** Calls `onRun` after each run, in any order. */
export async function runSeeds(
  seeds: readonly number[],
  onRun: (run: Run) => void,
  cores = availableParallelism(),
): Promise<void> {
  const remainingSeeds = [...seeds]
  const work = async () => {
    const runner = createRunner()
    for (let seed = remainingSeeds.shift(); seed !== undefined; seed = remainingSeeds.shift()) {
      onRun(await runner.run({seed}))
    }
    runner.stop()
  }
  await Promise.all(Array.from({length: Math.min(cores, seeds.length)}, work))
}

/**
 * Runs a fixed set of seeds and all that have ever failed. Some run twice, because a run must be reproducible
 * for debugging.
 */
export async function runKnownSeeds(cores: number): Promise<Result> {
  const previouslyFailed = JSON.parse(
    readFileSync(join(folder, 'simulation/seeds.json'), 'utf8'),
  ) as number[]
  const first = Array.from({length: 250}, (_, at) => at + 1)
  const failed: Run[] = []
  const output: string[] = []
  const digests = new Map<number, string>()
  await runSeeds(
    [...new Set([...previouslyFailed, ...first]), ...first.slice(0, 20)],
    run => {
      if (run.problems.length > 0) failed.push(run)
      const before = digests.get(run.seed)
      if (before && before !== run.digest) output.push(`Seed ${run.seed} is not reproducible`)
      digests.set(run.seed, run.digest)
    },
    cores,
  )
  for (const run of failed) output.push(`Seed ${run.seed}: ${run.problems.join('; ')}`)
  if (failed[0]) output.push(describeRun(await shrinkFailingRun(failed[0])))
  return {ok: output.length === 0, output: output.join('\n')}
}

/** Returns the kind of the first problem, without names and IDs. */
const kindOf = ({problems}: Run) => problems[0]?.replace(/“.*”|[\da-f-]{36}|\d+/g, '').slice(0, 30)

/** Removes operations as long as the same problem occurs, and returns the shortest run. */
export async function shrinkFailingRun(failed: Run): Promise<Run> {
  const runner = createRunner()
  const numbers = failed.trace.map(line => Number(/^\S+ (\d+) /.exec(line)?.[1] ?? -1))
  const operations = Math.max(...numbers) + 2
  let shortest = failed
  let without: number[] = []
  for (let size = 64; size >= 1; size /= 2) {
    const left = Array.from({length: operations}, (_, number) => number).filter(
      number => !without.includes(number),
    )
    for (let at = 0; at < left.length; at += size) {
      const fewer = [...without, ...left.slice(at, at + size)]
      const run = await runner.run({seed: failed.seed, operations, without: fewer})
      if (kindOf(run) !== kindOf(failed)) continue
      shortest = run
      without = fewer
    }
  }
  runner.stop()
  return shortest
}

export const describeRun = ({seed, faults, problems, trace}: Run) =>
  [`Seed ${seed}, with ${faults.join(', ')}:`, ...trace, ...problems.map(one => `✗ ${one}`)].join(
    '\n',
  )
