import {spawn} from 'node:child_process'
import {join} from 'node:path'

export const root = join(import.meta.dirname, '..')

export interface Result {
  ok: boolean
  output: string
}

/** Runs a command in the project's folder and captures its output. */
export function run(
  command: string,
  args: string[],
  env: Record<string, string> = {},
): Promise<Result> {
  return new Promise(resolve => {
    const child = spawn(command, args, {cwd: root, env: {...process.env, ...env}})
    let output = ''
    child.stdout.on('data', chunk => (output += String(chunk)))
    child.stderr.on('data', chunk => (output += String(chunk)))
    child.on('error', error => resolve({ok: false, output: String(error)}))
    child.on('close', code => resolve({ok: code === 0, output}))
  })
}
