import {mkdirSync, writeFileSync} from 'node:fs'
import {join} from 'node:path'
import type {ExpoConfig} from 'expo/config'
import {type ConfigPlugin, withAndroidManifest, withDangerousMod} from 'expo/config-plugins'

const isRelease = process.env.TANDEO_RELEASE === '1'

/** Since Android 12 forbidding backups still lets a move to a new phone take the app's data along. */
const withoutTransfer: ConfigPlugin = app => {
  const everything = ['root', 'file', 'database', 'sharedpref', 'external']
    .map(domain => `<exclude domain="${domain}" path="."/>`)
    .join('')
  const rules = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
  <cloud-backup>${everything}</cloud-backup>
  <device-transfer>${everything}</device-transfer>
</data-extraction-rules>
`
  const withRules = withDangerousMod(app, [
    'android',
    changed => {
      const folder = join(changed.modRequest.platformProjectRoot, 'app/src/main/res/xml')
      mkdirSync(folder, {recursive: true})
      writeFileSync(join(folder, 'data_extraction_rules.xml'), rules)
      return changed
    },
  ])
  return withAndroidManifest(withRules, changed => {
    for (const {$: attributes} of changed.modResults.manifest.application ?? [])
      Object.assign(attributes, {'android:dataExtractionRules': '@xml/data_extraction_rules'})
    return changed
  })
}

const config: ExpoConfig = {
  name: 'Tandeo',
  slug: 'tandeo',
  version: '1.0.0',
  scheme: 'tandeomobile',
  orientation: 'default',
  userInterfaceStyle: 'automatic',
  icon: './assets/images/icon.png',
  android: {
    package: 'app.tandeo.mobile',
    versionCode: 1,
    allowBackup: false,
    googleServicesFile: process.env.TANDEO_GOOGLE_SERVICES,
    adaptiveIcon: {
      foregroundImage: './assets/images/icon-foreground.png',
      backgroundColor: '#fff7ed',
    },
    permissions: [
      'android.permission.ACCESS_NETWORK_STATE',
      'android.permission.SCHEDULE_EXACT_ALARM',
      'android.permission.USE_BIOMETRIC',
      'android.permission.USE_EXACT_ALARM',
      'android.permission.VIBRATE',
    ],
    blockedPermissions: [
      'android.permission.SYSTEM_ALERT_WINDOW',
      'android.permission.READ_EXTERNAL_STORAGE',
      'android.permission.WRITE_EXTERNAL_STORAGE',
    ],
  },
  web: {bundler: 'metro', output: 'single', favicon: './assets/images/favicon.png'},
  plugins: [
    // One script for every route: a tab must open without a connection, too.
    ['expo-router', {root: './src/routes', asyncRoutes: false, sitemap: false}],
    ['expo-build-properties', {android: {usesCleartextTraffic: !isRelease}}],
    ['expo-secure-store', {configureAndroidBackup: false, faceIDPermission: false}],
    'expo-font',
    'expo-localization',
    'expo-sqlite',
    'expo-web-browser',
    'expo-status-bar',
    ['expo-audio', {enableBackgroundRecording: true, enableBackgroundPlayback: false}],
    [
      'expo-notifications',
      {defaultChannel: 'default', icon: './assets/images/notification.png', color: '#D97824'},
    ],
    // Saying no to the microphone here would forbid it to the whole app.
    ['expo-image-picker', {cameraPermission: false}],
    [
      '@siteed/audio-studio',
      {
        enableBackgroundAudio: false,
        enableNotifications: false,
        enablePhoneStateHandling: false,
        enableDeviceDetection: false,
      },
    ],
  ],
  experiments: {typedRoutes: false, reactCompiler: true, chunking: {mode: 'granular'}},
}

export default withoutTransfer(config)
