import {readdirSync, readFileSync, statSync} from 'node:fs'
import {join} from 'node:path'
import {gzipSync} from 'node:zlib'
import type {Result} from './command'

const kilobytes = (bytes: number) => `${Math.round(bytes / 1024)} KB`

const scripts = (folder: string): string[] =>
  readdirSync(folder, {recursive: true, encoding: 'utf8'})
    .filter(name => /\.(js|hbc)$/.test(name))
    .map(name => join(folder, name))

const compressed = (files: readonly string[]) =>
  files.reduce((sum, file) => sum + gzipSync(readFileSync(file), {level: 9}).length, 0)

/** Returns the size of a build's scripts, uncompressed and compressed. */
export function describeSize(folder: string): string {
  const all = scripts(folder)
  const stored = all.reduce((sum, file) => sum + statSync(file).size, 0)
  return `${kilobytes(stored)} of script, ${kilobytes(compressed(all))} compressed`
}

/** The largest compressed size of the scripts that must load before the first screen. */
const FIRST_SCRIPT_LIMIT = 800 * 1024

/** Returns the compressed size of the scripts in index.html; all others are loaded later. */
function firstScriptSize(folder: string): number {
  const page = readFileSync(join(folder, 'index.html'), 'utf8')
  const names = [...page.matchAll(/<script src="([^"]+)"/g)].map(([, name]) => name!)
  if (names.length === 0) throw new Error('The page loads no script')
  return compressed(names.map(name => join(folder, name)))
}

export function checkFirstScript(folder: string): Result {
  const size = firstScriptSize(folder)
  const limit = `${kilobytes(FIRST_SCRIPT_LIMIT)} at most`
  return {
    ok: size <= FIRST_SCRIPT_LIMIT,
    output: `${kilobytes(size)} compressed before the first screen (${limit}); ${describeSize(folder)} in all`,
  }
}
