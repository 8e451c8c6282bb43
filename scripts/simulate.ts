/**
 * Simulates two devices with random faults: `npm run simulate` tries 1000 new seeds, `npm run simulate
 * 5000` that many, and `npm run simulate seed 17` prints the events of one seed.
 */
import {randomInt} from 'node:crypto'
import {describeRun, runSeeds, shrinkFailingRun} from '../testing/simulation/runSeeds'
import type {Run} from '../testing/simulation/simulate'

const SHOWN = 5
const [first = '1000', second] = process.argv.slice(2)

async function runSeed(seed: number) {
  const failed: Run[] = []
  await runSeeds([seed], run => {
    console.log(describeRun(run))
    if (run.problems.length > 0) failed.push(run)
  })
  if (!failed[0]) return console.log('Nothing went wrong.')
  console.log('\nThe shortest run that still fails:')
  console.log(describeRun(await shrinkFailingRun(failed[0])))
  process.exitCode = 1
}

async function runNewSeeds(count: number) {
  const start = randomInt(2 ** 31 - count)
  const seeds = Array.from({length: count}, (_, at) => start + at)
  const failed: Run[] = []
  let done = 0
  await runSeeds(seeds, run => {
    done += 1
    if (done % 500 === 0) console.log(`${done} of ${count}`)
    if (run.problems.length === 0) return
    failed.push(run)
    console.log(`✗ seed ${run.seed}: ${run.problems[0]}`)
  })
  for (const run of failed.slice(0, SHOWN))
    console.log(`\n${describeRun(await shrinkFailingRun(run))}`)
  console.log(`\n${count - failed.length} seeds passed, ${failed.length} failed`)
  if (failed.length === 0) return
  console.log(
    `Fix the cause and add these seeds to testing/simulation/seeds.json: ${failed.map(({seed}) => seed).join(', ')}`,
  )
  process.exitCode = 1
}

if (first === 'seed') await runSeed(Number(second))
else await runNewSeeds(Number(first))
