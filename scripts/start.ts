import {requireWebBuild} from './webBuild'

console.log('Preparing Tandeo…')
await requireWebBuild()
process.env.TANDEO_DEMO ??= '1'
process.env.TANDEO_WEB ??= '1'
await import('../service/main')
