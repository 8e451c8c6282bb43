/** Runs seeds on several cores at once, each core in a process of its own. */
import {type ChildProcess, fork} from 'node:child_process'
import {cpus} from 'node:os'
import {join} from 'node:path'
import type {Run} from './simulate'

/** Long past what the slowest run takes. */
const LIMIT_MS = 120_000

const folder = join(process.cwd(), 'testing')

const startWorker = () =>
  fork(join(folder, 'simulation/worker.ts'), {
    execArgv: [
      '--disable-warning=ExperimentalWarning',
      '--import',
      'tsx',
      '--import',
      join(folder, 'plainNode.mjs'),
    ],
    env: {...process.env, TZ: 'Europe/Berlin'},
  })

/** A run that hangs or breaks down has failed too. */
const broken = (seed: number, problem: string): Run => ({
  seed,
  faults: [],
  problems: [problem],
  trace: [],
  digest: '',
})

function ask(worker: ChildProcess, seed: number) {
  return new Promise<Run>(resolve => {
    const finish = (run: Run) => {
      clearTimeout(timer)
      worker.removeAllListeners()
      resolve(run)
    }
    const timer = setTimeout(() => finish(broken(seed, 'It does not end')), LIMIT_MS)
    worker.once('message', message => finish(message as Run))
    worker.once('exit', code => finish(broken(seed, `Its process ended with ${code}`)))
    worker.send(seed)
  })
}

/** Calls `onRun` with each run as it ends, in any order. */
export async function runSeeds(
  seeds: readonly number[],
  onRun: (run: Run) => void,
  cores = cpus().length,
): Promise<void> {
  const waiting = [...seeds]
  const work = async () => {
    let worker = startWorker()
    for (let seed = waiting.shift(); seed !== undefined; seed = waiting.shift()) {
      const run = await ask(worker, seed)
      onRun(run)
      if (run.digest) continue
      worker.kill('SIGKILL')
      worker = startWorker()
    }
    worker.kill()
  }
  await Promise.all(Array.from({length: Math.min(cores, seeds.length)}, work))
}
