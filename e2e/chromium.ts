/*
 * Locates a Chromium executable and, where possible, installs one. Installation ends with the same
 * lookup, so success means that the browser can also be found.
 */
import {accessSync, constants} from 'node:fs'
import {delimiter, join} from 'node:path'
import {type Result, run} from '../scripts/command'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

function isRunnable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Returns `CHROMIUM_PATH`, or else the first Chromium on `PATH`. */
export function findChromium(): string | undefined {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  // Folders go first and names second: any match in the first `PATH` folder wins over `chromium`
  // in a later one.
  return (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap(folder => names.map(name => join(folder, name)))
    .find(isRunnable)
}

/** Installs Chromium with apt if run as root on Debian; otherwise returns instructions. */
export async function installChromium(): Promise<Result> {
  // `getuid` doesn't exist on Windows, where the optional call gives `undefined` and leads to the
  // instructions.
  const isRoot = process.getuid?.() === 0
  if (isRoot && (await run('apt-get', ['--version'])).ok) {
    await run('apt-get', ['update'])
    const installed = await run('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'])
    if (installed.ok && findChromium()) return {ok: true, output: ''}
  }
  return {
    ok: false,
    output:
      'Install Chromium (on Debian: apt-get install chromium) or set CHROMIUM_PATH to its file.',
  }
}
