/**
 * Runs all benchmarks, or only some: `npm run bench store calendar`. Most compare the app with a known
 * library on the same machine.
 */
// Stubs the packages that only a bundler can load, because the store's files import them.
import '../testing/registerStubs.mjs'
import {checkFirstScript} from './bundleSize'
import {requireWebBuild, webFolder} from './webBuild'

const benchmarks = [
  'store',
  'longQueue',
  'start',
  'taskList',
  'calendar',
  'notes',
  'noteTyping',
  'conversation',
  'today',
  'notifications',
  'project',
]

await requireWebBuild()
console.log(`The first script: ${checkFirstScript(webFolder).output}`)
const chosen = process.argv.slice(2)
for (const name of chosen.length > 0 ? chosen : benchmarks) {
  const {bench} = (await import(`./bench/${name}`)) as {bench: () => Promise<void>}
  await bench()
}
