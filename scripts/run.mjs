// Begins `npm start`, `npm run dev` and `npm test` on a fresh clone. Needs no package and runs on
// Node 20: it installs what is missing and then calls `node` by name, which finds the newer Node that
// the packages bring. An older Node has to be able to read this file, too, to say that it is too old.
import {spawn} from 'node:child_process'
import {lstatSync, statSync} from 'node:fs'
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

// npm would go on behind the prompt after Ctrl-C, and fall over the next start.
const npm = (...args) =>
  new Promise(resolve => {
    const child = spawn('npm', args, {cwd: root, shell: process.platform === 'win32'})
    let output = ''
    const end = () => {
      child.kill('SIGKILL')
      process.exit(130)
    }
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, end)
    for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (output += text))
    child.on('error', error => (output += error))
    child.on('close', status => {
      for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.off(signal, end)
      const isOffline =
        /ENOTFOUND|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ECONNRESET|ENOTCACHED|network/i.test(output)
      resolve({isDone: status === 0, output, isOffline})
    })
  })

// npm writes its own copy of the lock file last, so an install that was cut off counts as none.
const changedAt = file =>
  (statSync(join(root, file), {throwIfNoEntry: false}) || {mtimeMs: 0}).mtimeMs
// Through a link an install would empty the folder of another working tree.
const packages = lstatSync(join(root, 'node_modules'), {throwIfNoEntry: false})
const isLinked = packages !== undefined && packages.isSymbolicLink()
if (!isLinked && changedAt('node_modules/.package-lock.json') < changedAt('package-lock.json')) {
  console.log('Installing packages (about a minute)…')
  // Without a registry an install would try for minutes; what npm has kept from before may still do.
  const {isOffline} = await npm('ping', '--fetch-retries=0', '--fetch-timeout=15000')
  const install = await npm(
    'ci',
    '--include=dev',
    '--no-audit',
    '--no-fund',
    '--loglevel=error',
    ...(isOffline ? ['--offline'] : []),
  )
  if (!install.isDone) {
    stop(
      install.isOffline
        ? 'The package registry can’t be reached. Check the connection (or `npm config get registry`) and try again.'
        : `The packages could not be installed:\n${install.output.trim()}`,
    )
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
