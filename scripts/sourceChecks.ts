import {globSync, readFileSync} from 'node:fs'
import {join} from 'node:path'
import {type Result, root} from './command'

const resultOf = (faults: string[]): Result => ({
  ok: faults.length === 0,
  output: faults.join('\n'),
})

interface LockedPackage {
  integrity?: string
  resolved?: string
  hasInstallScript?: boolean
}

/** Checks that every package has a checksum and that package.json decides on every install script. */
export function checkPackages(): Result {
  const read = (name: string): unknown => JSON.parse(readFileSync(join(root, name), 'utf8'))
  const {packages} = read('package-lock.json') as {packages: Record<string, LockedPackage>}
  const {allowScripts} = read('package.json') as {allowScripts: Record<string, boolean>}
  const faults: string[] = []
  for (const [path, {integrity, resolved, hasInstallScript}] of Object.entries(packages)) {
    if (path === '') continue
    const name = path.slice(path.lastIndexOf('node_modules/') + 'node_modules/'.length)
    if (!integrity?.startsWith('sha512-')) faults.push(`${path} has no checksum in the lock file.`)
    if (resolved && !resolved.startsWith('https://')) faults.push(`${path} comes from ${resolved}.`)
    if (hasInstallScript && !Object.hasOwn(allowScripts, name))
      faults.push(`${path} has an install script that package.json neither allows nor forbids.`)
  }
  return resultOf(faults)
}

/** XML namespaces, URL prefixes that the code completes, and the local services. */
const ALLOWED_HTTP_URL =
  /^http:\/\/(www\.w3\.org\/.*|hostname\/.*|\$\{.*|localhost:4010|localhost:4012)?$/

/** Prefixes of common services' API keys, and private keys of any kind. */
const SECRET_PATTERN =
  /AIza[\w-]{35}|AKIA[0-9A-Z]{16}|\bsk-[\w-]{20,}|\bsk_live_\w+|\bgh[ps]_\w{36}|\bxox[abp]-[\w-]{10,}|GOCSPX-[\w-]+|-----BEGIN [A-Z ]*PRIVATE KEY|\beyJ[\w-]{10,}\.eyJ[\w-]+/g

/** Checks that the web build, which anyone can read, contains no keys and no unencrypted addresses. */
export function checkWebBundle(folder: string): Result {
  const faults: string[] = []
  const files = globSync('**/*.{js,html,json}', {cwd: folder})
  if (files.length === 0) faults.push('There is no build to check.')
  for (const file of files) {
    const text = readFileSync(join(folder, file), 'utf8')
    for (const [key] of text.matchAll(SECRET_PATTERN))
      faults.push(`${file}: a key, ${key.slice(0, 8)}…`)
    for (const [address] of text.matchAll(/http:\/\/[\w.:/${}-]*/g))
      if (!ALLOWED_HTTP_URL.test(address)) faults.push(`${file}: ${address}`)
  }
  return resultOf(faults)
}
