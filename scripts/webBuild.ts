import {createHash} from 'node:crypto'
import {existsSync, readdirSync, readFileSync, statSync, writeFileSync} from 'node:fs'
import {join} from 'node:path'
import {type Result, root, run} from './command'
import {writeEditorPage} from './editorPage.cjs'

export const webFolder = join(root, 'dist', 'web')

/** Inputs of the web build, besides environment variables. */
const sources = [
  'src',
  'public',
  'assets',
  'app.config.ts',
  'babel.config.js',
  'metro.config.js',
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
  for (const name of Object.keys(process.env).toSorted())
    if (name.startsWith('EXPO_PUBLIC_')) hash.update(`${name}=${process.env[name]}\n`)
  return hash.digest('hex')
}

/** Builds the web app unless `dist/web` was built from the same sources and settings. */
export async function buildWeb(): Promise<Result> {
  writeEditorPage()
  const stamp = join(webFolder, '.sources')
  const current = fingerprint()
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === current) return {ok: true, output: ''}
  const result = await run('expo', ['export', '--platform', 'web', '--output-dir', webFolder], {
    // Uses the service on this machine. Never set this in a build for users.
    EXPO_PUBLIC_LOCAL_BUILD: '1',
  })
  if (result.ok) writeFileSync(stamp, current)
  return result
}

/** Builds the web app and exits the process if that fails. */
export async function requireWebBuild(): Promise<void> {
  const built = await buildWeb()
  if (built.ok) return
  console.error(`The app could not be built:\n${built.output.trim()}`)
  process.exit(1)
}
