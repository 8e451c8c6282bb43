// Starts `npm start`, `npm run dev` and `npm test` on a fresh clone. It uses no packages and runs on
// Node 20: it installs what is missing, then runs `node` from node_modules/.bin, which is newer. Older
// Node versions must be able to parse this file, so that they can print that they are too old.
import {spawn, spawnSync} from 'node:child_process'
import {lstatSync, statSync} from 'node:fs'
import {dirname, join} from 'node:path'
import {fileURLToPath} from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')

function stop(line) {
  console.error(line)
  process.exit(1)
}

if (process.platform === 'win32')
  stop('Tandeo is developed on Linux or macOS. On Windows, use the Linux subsystem (WSL).')
if (parseInt(process.versions.node) < 20)
  stop(
    `Tandeo needs Node 20 or newer; this is ${process.versions.node}. Install a newer Node and try again.`,
  )

/**
 * Runs a command in its own process group, so that a signal also reaches the processes that it started.
 * `endSignal` replaces the received signal.
 */
function runInGroup(command, args, {endSignal, ...options}) {
  const child = spawn(command, args, {cwd: root, detached: true, ...options})
  const forward = signal => process.kill(-Number(child.pid), endSignal || signal)
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  for (const signal of signals) process.on(signal, forward)
  child.on('exit', () => signals.forEach(signal => process.off(signal, forward)))
  return child
}

const npm = (...args) =>
  new Promise(resolve => {
    // npm ignores the other signals while it installs.
    const child = runInGroup('npm', args, {endSignal: 'SIGKILL'})
    let output = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (output += text))
    child.on('error', error => (output += error))
    child.on('close', (status, signal) => {
      if (signal) process.exit(1)
      const isOffline =
        /ENOTFOUND|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|ECONNRESET|ENOTCACHED|network/i.test(output)
      resolve({isDone: status === 0, output, isOffline})
    })
  })

// npm writes this copy of the lock file last, so it is missing after an interrupted install.
const changedAt = file =>
  (statSync(join(root, file), {throwIfNoEntry: false}) || {mtimeMs: 0}).mtimeMs
// If node_modules is a symbolic link, an install would empty the folder of another checkout.
const packages = lstatSync(join(root, 'node_modules'), {throwIfNoEntry: false})
const isLinked = packages !== undefined && packages.isSymbolicLink()
if (!isLinked && changedAt('node_modules/.package-lock.json') < changedAt('package-lock.json')) {
  console.log('Installing packages (about a minute)…')
  // Offline, npm would retry for minutes; with --offline it uses its cache or fails at once.
  const {isOffline} = await npm('ping', '--fetch-retries=0', '--fetch-timeout=15000')
  const install = await npm(
    'ci',
    // With NODE_ENV=production, npm leaves out the development packages.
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

const PATH = `${join(root, 'node_modules', '.bin')}:${process.env.PATH}`
const env = {...process.env, PATH, EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1'}
// Each tool sets its own; with "production", the tests would run React's production build.
delete env.NODE_ENV

// The installed Node is missing after `npm ci --ignore-scripts` and can't run on Alpine. `node` is then
// the system's Node, which may be too old for the service's database.
if (spawnSync('node', ['-e', 'require("node:sqlite")'], {env}).status !== 0)
  stop('The Node that the packages install can’t run here. Install Node 24 and try again.')

const [script, ...args] = process.argv.slice(2)
const child = runInGroup(
  'node',
  [
    '--disable-warning=ExperimentalWarning',
    '--import',
    'tsx',
    join(root, 'scripts', `${script}.ts`),
    ...args,
  ],
  {stdio: 'inherit', env},
)
child.on('exit', code => process.exit(code === null ? 1 : code))
