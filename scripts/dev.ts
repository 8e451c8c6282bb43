/** The local service and the bundler together; the app reloads when a file is saved. */
import {spawn} from 'node:child_process'
import {createServer} from 'node:http'
import {listen} from '../service/listen'
import {root} from './command'

const {env} = process
const appPort = env.TANDEO_WEB_PORT || '4011'

// The bundler would ask for another port, which the links in mails wouldn't know.
const probe = createServer()
await listen(probe, Number(appPort), 'localhost', 'TANDEO_WEB_PORT')
await new Promise(resolve => probe.close(resolve))

// The bundler serves the app's pages, so mails and provider pages have to lead there.
env.TANDEO_WEB_ORIGIN ??= `http://localhost:${appPort}`
env.TANDEO_DEMO ??= '1'
await import('../service/main')

console.log(`The app, as soon as it is built: http://localhost:${appPort}`)
const bundler = spawn('expo', ['start', '--port', appPort], {
  cwd: root,
  stdio: 'inherit',
  env: {
    ...env,
    EXPO_PUBLIC_LOCAL_BUILD: '1',
    EXPO_PUBLIC_API_URL:
      env.EXPO_PUBLIC_API_URL || `http://localhost:${env.TANDEO_SERVICE_PORT || 4010}`,
    EXPO_PUBLIC_SPEECH_URL:
      env.EXPO_PUBLIC_SPEECH_URL || `http://localhost:${env.TANDEO_SPEECH_PORT || 4012}`,
  },
})
bundler.on('close', code => process.exit(code ?? 0))
process.on('exit', () => bundler.kill())
