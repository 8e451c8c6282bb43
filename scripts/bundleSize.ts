import {readdirSync, readFileSync, statSync} from 'node:fs'
import {join} from 'node:path'
import {gzipSync} from 'node:zlib'

const kilobytes = (bytes: number) => `${Math.round(bytes / 1024)} KB`

const scripts = (folder: string): string[] =>
  readdirSync(folder, {recursive: true, encoding: 'utf8'})
    .filter(name => /\.(js|hbc)$/.test(name))
    .map(name => join(folder, name))

/** The size of an exported build's scripts, as stored and as downloaded. */
export function describeSize(folder: string): string {
  const all = scripts(folder)
  const stored = all.reduce((sum, file) => sum + statSync(file).size, 0)
  const packed = all.reduce((sum, file) => sum + gzipSync(readFileSync(file), {level: 9}).length, 0)
  return `${kilobytes(stored)} of script, ${kilobytes(packed)} compressed`
}
