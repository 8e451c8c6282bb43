import {globSync, readFileSync} from 'node:fs'
import {join} from 'node:path'
import {describeSize} from './bundleSize'
import {root, run} from './command'

const release = {TANDEO_RELEASE: '1'}
const bundleFolder = join(root, 'dist', 'android')

/** The permissions that features use. Any other permission in the manifest was added by mistake. */
const permissions = [
  'ACCESS_NETWORK_STATE',
  'FOREGROUND_SERVICE',
  'FOREGROUND_SERVICE_MICROPHONE',
  'INTERNET',
  'MODIFY_AUDIO_SETTINGS',
  'POST_NOTIFICATIONS',
  'RECEIVE_BOOT_COMPLETED',
  'RECORD_AUDIO',
  'SCHEDULE_EXACT_ALARM',
  'USE_BIOMETRIC',
  'USE_EXACT_ALARM',
  'USE_FINGERPRINT',
  'VIBRATE',
].map(name => `android.permission.${name}`)

const isRemoved = (manifest: string, permission: string) =>
  manifest.includes(`android:name="${permission}" tools:node="remove"`)

function manifestFaults(manifest: string): string[] {
  const faults: string[] = []
  const application = /<application[^>]*>/.exec(manifest)?.[0] ?? ''
  if (!application.includes('android:allowBackup="false"'))
    faults.push('Android backups must be disabled.')
  if (!application.includes('android:dataExtractionRules="@xml/data_extraction_rules"'))
    faults.push(
      'The data extraction rules are missing, so app data would be copied to a new phone.',
    )
  if (!application.includes('android:usesCleartextTraffic="false"'))
    faults.push('A release must not allow clear-text traffic.')
  if (!manifest.includes('android:scheme="tandeomobile"'))
    faults.push('The app’s URL scheme is missing.')
  if (!manifest.includes('android:pathPrefix="/verify-email"'))
    faults.push('The intent filters for links in emails are missing.')
  if (!/android:configChanges="[^"]*fontScale/.test(manifest))
    faults.push('A change of font size would recreate the activity and lose unsaved input.')
  if (!manifest.includes('android:supportsRtl="false"'))
    faults.push('RTL support must be disabled, because it would mirror the layout.')
  // Without this icon, Android shows a grey square.
  if (!manifest.includes('default_notification_icon'))
    faults.push('The notification icon is missing.')
  // The build merges the packages' own manifests into the app's.
  const packages = globSync('node_modules/{*,@*/*}/android/src/main/AndroidManifest.xml', {
    cwd: root,
  })
  const manifests = [manifest, ...packages.map(file => readFileSync(join(root, file), 'utf8'))]
  const exported = manifests
    .flatMap(
      text => text.match(/<(?:activity|activity-alias|service|receiver|provider)\b[^>]*>/g) ?? [],
    )
    .filter(part => part.includes('android:exported="true"'))
    .map(part => /android:name="([^"]+)"/.exec(part)?.[1])
  if (exported.join() !== '.MainActivity')
    faults.push(
      `Other apps may open ${exported.join(', ') || 'nothing'}, not the main activity alone.`,
    )
  const requested = manifests
    .flatMap(text => [...text.matchAll(/<uses-permission[^>]*android:name="([^"]+)"[^>]*>/g)])
    .filter(([line]) => !line.includes('tools:node="remove"'))
    .map(([, name]) => name!)
  for (const name of new Set(requested))
    if (!permissions.includes(name) && !isRemoved(manifest, name))
      faults.push(`The permission ${name} is not on the list.`)
  return faults
}

/** Checks that the Android project can be generated and that its manifest is safe. */
export async function androidProject() {
  const prebuild = await run(
    'expo',
    ['prebuild', '--platform', 'android', '--no-install', '--clean'],
    {
      ...release,
      CI: '1',
    },
  )
  if (!prebuild.ok) return prebuild
  const manifest = readFileSync(join(root, 'android/app/src/main/AndroidManifest.xml'), 'utf8')
  const faults = manifestFaults(manifest)
  return {ok: faults.length === 0, output: faults.join('\n')}
}

export async function androidBundle() {
  const built = await run(
    'expo',
    // A separate source map makes the bytecode a fifth smaller.
    ['export', '--platform', 'android', '--source-maps', '--output-dir', bundleFolder],
    release,
  )
  if (!built.ok) return built
  const usesLocalService = globSync('**/*.hbc', {cwd: bundleFolder}).some(file =>
    readFileSync(join(bundleFolder, file)).includes('http://localhost:401'),
  )
  return usesLocalService
    ? {ok: false, output: 'A release must not use the service on localhost.'}
    : {ok: true, output: describeSize(bundleFolder)}
}
