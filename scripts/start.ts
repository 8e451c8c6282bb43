import {requireWebBuild, webFolder} from './webBuild'

console.log('Preparing Tandeo…')
await requireWebBuild()
process.env.TANDEO_WEB_DIR ||= webFolder
await import('../service/main')
