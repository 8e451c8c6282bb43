import {readFileSync} from 'node:fs'
import {join} from 'node:path'
import {describeSize} from './bundleSize'
import {root, run} from './webBuild'

const release = {TANDEO_RELEASE: '1'}
const bundleFolder = join(root, 'dist', 'android')

/** Each of these is used by a feature; another one in the manifest is a mistake of a package or ours. */
const permissions = [
  'android.permission.INTERNET',
  'android.permission.USE_BIOMETRIC',
  'android.permission.USE_FINGERPRINT',
  'android.permission.VIBRATE',
]

function manifestFaults(manifest: string): string[] {
  const faults: string[] = []
  const application = /<application[^>]*>/.exec(manifest)?.[0] ?? ''
  if (!application.includes('android:allowBackup="false"'))
    faults.push('App data would be backed up.')
  if (!application.includes('android:usesCleartextTraffic="false"'))
    faults.push('A release would allow clear-text traffic.')
  if (!manifest.includes('android:scheme="tandeomobile"'))
    faults.push('The app’s scheme is missing.')
  for (const [line, name] of manifest.matchAll(
    /<uses-permission[^>]*android:name="([^"]+)"[^>]*>/g,
  ))
    if (!line.includes('tools:node="remove"') && !permissions.includes(name!))
      faults.push(`The permission ${name} is not on the list.`)
  return faults
}

/** The configuration and every package's plugin fit together, and the manifest asks only for what is used. */
export async function androidProject() {
  const written = await run(
    'expo',
    ['prebuild', '--platform', 'android', '--no-install', '--clean'],
    {
      ...release,
      CI: '1',
    },
  )
  if (!written.ok) return written
  const manifest = readFileSync(join(root, 'android/app/src/main/AndroidManifest.xml'), 'utf8')
  const faults = manifestFaults(manifest)
  return {ok: faults.length === 0, output: faults.join('\n')}
}

export async function androidBundle() {
  const built = await run(
    'expo',
    ['export', '--platform', 'android', '--output-dir', bundleFolder],
    release,
  )
  return built.ok ? {ok: true, output: describeSize(bundleFolder)} : built
}
