// Begins `npm start`, `npm run dev` and `npm test` on a fresh clone. Needs no package and runs on
// Node 20: it installs what is missing and then calls `node` by name, which finds the newer Node that
// the packages bring.
import {spawn, spawnSync} from 'node:child_process'
import {statSync} from 'node:fs'
import {dirname, join} from 'node:path'
import {fileURLToPath} from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')

function stop(line) {
  console.error(line)
  process.exit(1)
}

if (Number(process.versions.node.split('.')[0]) < 20)
  stop(
    `Tandeo needs Node 20 or newer; this is ${process.versions.node}. Install a newer Node and try again.`,
  )

// npm writes its own copy of the lock file last, so an install that was cut off counts as none.
const changedAt = file => statSync(join(root, file), {throwIfNoEntry: false})?.mtimeMs ?? 0
if (changedAt('node_modules/.package-lock.json') < changedAt('package-lock.json')) {
  console.log('Installing packages (about a minute)…')
  const install = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    encoding: 'utf8',
    shell: process.platform === 'win32',
  })
  if (install.status !== 0) {
    const output = `${install.stdout ?? ''}${install.stderr ?? ''}`
    if (/ENOTFOUND|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ECONNRESET|network/i.test(output))
      stop(
        'The package registry can’t be reached. Check the connection (or `npm config get registry`) and try again.',
      )
    stop(`The packages could not be installed:\n${output.trim()}`)
  }
}

const [script, ...args] = process.argv.slice(2)
const bin = join(root, 'node_modules', '.bin')
const PATH = `${bin}${process.platform === 'win32' ? ';' : ':'}${process.env.PATH}`
const child = spawn(
  'node',
  [
    '--disable-warning=ExperimentalWarning',
    '--import',
    'tsx',
    join(root, 'scripts', `${script}.ts`),
    ...args,
  ],
  {
    cwd: root,
    stdio: 'inherit',
    env: {...process.env, PATH, EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1'},
  },
)
// Whoever ends this process means what it began, and gets the prompt back when that has ended.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
child.on('exit', code => process.exit(code === null ? 1 : code))
