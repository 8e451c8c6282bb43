/** Measures what must be fast, beside something known on the same machine: `npm run bench`. */
// The store's files name packages that only a bundler can read.
import '../testing/plainNode.mjs'

const {benchStore} = await import('./bench/store')
await benchStore()
const {benchTaskList} = await import('./bench/taskList')
await benchTaskList()
