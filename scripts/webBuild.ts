import {spawn} from 'node:child_process'
import {createHash} from 'node:crypto'
import {existsSync, readdirSync, readFileSync, statSync, writeFileSync} from 'node:fs'
import {join} from 'node:path'

export const root = join(import.meta.dirname, '..')
export const webFolder = join(root, 'dist', 'web')

/** Everything that the browser build is made of. */
const sources = [
  'src',
  'assets',
  'app.config.ts',
  'babel.config.js',
  'tsconfig.json',
  'package-lock.json',
]

function files(path: string): string[] {
  if (!statSync(path).isDirectory()) return [path]
  return readdirSync(path)
    .toSorted()
    .flatMap(name => files(join(path, name)))
}

function fingerprint(): string {
  const hash = createHash('sha256')
  for (const source of sources)
    for (const file of files(join(root, source)))
      if (!/\.test\.tsx?$/.test(file))
        hash.update(file.slice(root.length)).update(readFileSync(file))
  return hash.digest('hex')
}

/** Runs a command quietly; its output shows only when it fails. */
export function run(
  command: string,
  args: string[],
  env: Record<string, string> = {},
): Promise<{ok: boolean; output: string}> {
  return new Promise(resolve => {
    const child = spawn(command, args, {cwd: root, env: {...process.env, ...env}})
    let output = ''
    child.stdout.on('data', chunk => (output += String(chunk)))
    child.stderr.on('data', chunk => (output += String(chunk)))
    child.on('error', error => resolve({ok: false, output: String(error)}))
    child.on('close', code => resolve({ok: code === 0, output}))
  })
}

/** Builds the browser version, unless the one that stands there is of these very sources. */
export async function buildWeb(): Promise<{ok: boolean; output: string}> {
  const stamp = join(webFolder, '.sources')
  const current = fingerprint()
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === current) return {ok: true, output: ''}
  const result = await run('expo', ['export', '--platform', 'web', '--output-dir', webFolder], {
    // Talks to the service on this machine, which no build for people may.
    EXPO_PUBLIC_LOCAL_BUILD: '1',
  })
  if (result.ok) writeFileSync(stamp, current)
  return result
}
