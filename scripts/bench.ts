/** Runs all benchmarks (`npm run bench`). Most compare the app with a known library on the same machine. */
// Stubs the packages that only a bundler can load, because the store's files import them.
import '../testing/registerStubs.mjs'
import {checkFirstScript} from './bundleSize'
import {requireWebBuild, webFolder} from './webBuild'

await requireWebBuild()
console.log(`The first script: ${checkFirstScript(webFolder).output}`)
const {benchStore} = await import('./bench/store')
await benchStore()
const {benchLongQueue} = await import('./bench/longQueue')
await benchLongQueue()
const {benchStart} = await import('./bench/start')
await benchStart()
const {benchTaskList} = await import('./bench/taskList')
await benchTaskList()
const {benchCalendar} = await import('./bench/calendar')
await benchCalendar()
const {benchNotes} = await import('./bench/notes')
await benchNotes()
const {benchNoteTyping} = await import('./bench/noteTyping')
await benchNoteTyping()
const {benchConversation} = await import('./bench/conversation')
await benchConversation()
const {benchToday} = await import('./bench/today')
await benchToday()
const {benchNotifications} = await import('./bench/notifications')
await benchNotifications()
const {benchProject} = await import('./bench/project')
await benchProject()
