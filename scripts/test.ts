import {cpus} from 'node:os'
import {findChromium, installChromium} from '../e2e/chromium'
import {androidBundle, androidProject} from './androidChecks'
import {checkFirstScript} from './bundleSize'
import {type Result, root, run} from './command'
import {checkPackages, checkWebBundle} from './sourceChecks'
import {buildWeb, webFolder} from './webBuild'
import {runKnownSeeds} from '../testing/simulation/runSeeds'

interface Step {
  name: string
  run: () => Promise<Result>
  /** Steps that must pass before this one starts. */
  after?: string[]
  /** Number of cores that the step uses. */
  weight?: number
  /** Prints the output even when the step passed. */
  showOutput?: boolean
}

const steps: Step[] = [
  {name: 'browser build', weight: 3, run: buildWeb},
  // The longest step, so it starts as soon as it can.
  {
    name: 'journeys',
    // Four browsers and four services together use more than four cores.
    weight: 5,
    after: ['browser build', 'Chromium'],
    run: () =>
      run('node', [
        '--import',
        'tsx',
        '--test',
        '--test-concurrency=4',
        '--test-timeout=1200000',
        '--test-force-exit',
        'e2e/*.journey.ts',
      ]),
  },
  {
    name: 'size of the first script',
    after: ['browser build'],
    showOutput: true,
    run: async () => checkFirstScript(webFolder),
  },
  {
    name: 'keys and addresses in the build',
    after: ['browser build'],
    run: async () => checkWebBundle(webFolder),
  },
  {name: 'packages', run: async () => checkPackages()},
  {name: 'format', run: () => run('oxfmt', ['--check', '.'])},
  {name: 'lint', run: () => run('oxlint', ['--type-aware'])},
  {name: 'types for the phone', run: () => run('tsc', ['-p', 'tsconfig.json'])},
  {name: 'types for the browser', run: () => run('tsc', ['-p', 'tsconfig.web.json'])},
  {
    name: 'engines',
    weight: 3,
    run: () => run('jest', ['--selectProjects', 'engines', '--maxWorkers=3']),
  },
  {name: 'two devices', weight: 4, run: () => runKnownSeeds(4)},
  {
    name: 'cases',
    weight: 3,
    run: () => run('jest', ['--selectProjects', 'phone', '--maxWorkers=3']),
  },
  {
    name: 'the phone as a whole',
    weight: 2,
    run: () =>
      run('jest', ['--selectProjects', 'whole phone', '--maxWorkers=2', '--silent', '--forceExit']),
  },
  {name: 'Android project', run: androidProject},
  {name: 'Android bundle', weight: 3, showOutput: true, run: androidBundle},
  {
    name: 'Chromium',
    run: async () => (findChromium() ? {ok: true, output: ''} : installChromium()),
  },
]

if (/[()]/.test(root)) {
  console.error(`jest-expo can’t run in a folder with parentheses in its path: ${root}`)
  process.exit(1)
}
const only = process.argv.slice(2)
const chosen = only.length ? steps.filter(step => only.includes(step.name)) : steps
if (only.length > chosen.length) {
  console.error(`The steps are: ${steps.map(({name}) => `"${name}"`).join(', ')}.`)
  process.exit(1)
}
const started = Date.now()
const waiting = [...chosen]
const results = new Map<string, boolean>()
const cores = cpus().length
let busyCores = 0

const canStart = (step: Step) =>
  (step.after ?? []).every(name => results.has(name) || !chosen.some(other => other.name === name))

await new Promise<void>(finish => {
  const next = () => {
    if (results.size === chosen.length) return finish()
    for (const step of waiting.filter(canStart)) {
      const weight = Math.min(step.weight ?? 1, cores)
      if (busyCores > 0 && busyCores + weight > cores) continue
      waiting.splice(waiting.indexOf(step), 1)
      busyCores += weight
      void perform(step).then(ok => {
        busyCores -= weight
        results.set(step.name, ok)
        next()
      })
    }
  }
  next()
})

async function perform(step: Step): Promise<boolean> {
  const from = Date.now()
  const missing = (step.after ?? []).find(name => results.get(name) === false)
  const result = missing
    ? {ok: false, output: `It needs the step “${missing}”, which failed.`}
    : await step.run().catch((error: unknown) => ({ok: false, output: String(error)}))
  const seconds = Math.round((Date.now() - from) / 1000)
  console.log(`${result.ok ? '✓' : '✗'} ${step.name} (${seconds} s)`)
  if ((!result.ok || step.showOutput) && result.output.trim())
    console.log(result.output.trim().replace(/^/gm, '  '))
  return result.ok
}

const failed = [...results.values()].filter(ok => !ok).length
console.log(`Finished in ${Math.round((Date.now() - started) / 1000)} s.`)
console.log(`${results.size - failed} passed, ${failed} failed`)
process.exit(failed ? 1 : 0)
