/** Starts the local service and the bundler, which reloads the app when a file is saved. */
import {spawn} from 'node:child_process'
import {createServer} from 'node:http'
import {listen} from '../service/listen'
import {root} from './command'

const {env} = process
const appPort = env.TANDEO_WEB_PORT || '4011'

// If the port is taken, Expo would offer another one, and links in emails wouldn't work.
const probe = createServer()
await listen(probe, Number(appPort), 'localhost', 'TANDEO_WEB_PORT')
await new Promise(resolve => probe.close(resolve))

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
