/** The local service and the bundler together; the app reloads when a file is saved. */
import {spawn} from 'node:child_process'
import {root} from './webBuild'

const appPort = process.env.TANDEO_WEB_PORT ?? '4011'

// The bundler serves the app's pages, so mails and provider pages have to lead there.
process.env.TANDEO_WEB_ORIGIN ??= `http://localhost:${appPort}`
process.env.TANDEO_DEMO ??= '1'
await import('../service/main')

const bundler = spawn('expo', ['start', '--port', appPort], {
  cwd: root,
  stdio: 'inherit',
  env: {...process.env, EXPO_PUBLIC_LOCAL_BUILD: '1'},
})
bundler.on('close', code => process.exit(code ?? 0))
console.log(`The app: http://localhost:${appPort}`)
