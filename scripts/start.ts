import {buildWeb} from './webBuild'

console.log('Preparing Tandeo…')
const build = await buildWeb()
if (!build.ok) {
  console.error(`The app could not be built:\n${build.output.trim()}`)
  process.exit(1)
}
process.env.TANDEO_DEMO ??= '1'
process.env.TANDEO_WEB ??= '1'
await import('../service/main')
