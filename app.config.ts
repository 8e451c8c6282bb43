import {mkdirSync, writeFileSync} from 'node:fs'
import {join} from 'node:path'
import type {ExpoConfig} from 'expo/config'
import {
  AndroidConfig,
  type ConfigPlugin,
  withAndroidColors,
  withAndroidColorsNight,
  withAndroidManifest,
  withAndroidStyles,
  withDangerousMod,
  withMainActivity,
} from 'expo/config-plugins'

const isRelease = process.env.TANDEO_RELEASE === '1'
const {host: webHost} = new URL(process.env.EXPO_PUBLIC_WEB_URL || 'https://tandeo.example')

/**
 * Even without backups, Android 12 and later copies app data to a new phone unless these rules exclude it.
 */
const withoutTransfer: ConfigPlugin = app => {
  const excludeAll = ['root', 'file', 'database', 'sharedpref', 'external']
    .map(domain => `<exclude domain="${domain}" path="."/>`)
    .join('')
  const rules = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
  <cloud-backup>${excludeAll}</cloud-backup>
  <device-transfer>${excludeAll}</device-transfer>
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

/**
 * By default Android recreates the activity on these configuration changes, which would lose unsaved input.
 */
const HANDLED_CONFIG_CHANGES = [
  'fontScale',
  'fontWeightAdjustment',
  'touchscreen',
  'navigation',
  'colorMode',
]

const withHandledConfigChanges: ConfigPlugin = app =>
  withAndroidManifest(app, changed => {
    const {$: attributes} = AndroidConfig.Manifest.getMainActivityOrThrow(changed.modResults)
    const handled = new Set(attributes['android:configChanges']?.split('|'))
    for (const change of HANDLED_CONFIG_CHANGES) handled.add(change)
    attributes['android:configChanges'] = [...handled].join('|')
    return changed
  })

const END_OF_ON_CREATE = '    super.onCreate(null)\n  }\n'

/**
 * Patches two problems of the generated main activity:
 * - After killing the app, Android restarts it with the intent of its first start, so an old link or
 * notification would open again. An intent that arrives during the start has no listener yet, so it becomes
 * the initial one.
 * - The system's navigation buttons keep the colours of the theme at startup, so they are updated when the
 * theme changes.
 */
const withMainActivityPatches: ConfigPlugin = app =>
  withMainActivity(app, changed => {
    const {contents} = changed.modResults
    // Already patched by an earlier prebuild.
    if (contents.includes('isStarting')) return changed
    if (!contents.includes(END_OF_ON_CREATE))
      throw new Error('The template of the main activity has changed; update this patch.')
    changed.modResults.contents = contents.replace(
      END_OF_ON_CREATE,
      `    val isReturn = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isReturn) setIntent(Intent(Intent.ACTION_MAIN))
${END_OF_ON_CREATE}
  private var isStarting = true

  override fun onNewIntent(intent: Intent) {
    if (isStarting) setIntent(intent)
    super.onNewIntent(intent)
  }

  override fun onResume() {
    isStarting = false
    super.onResume()
  }

  override fun onConfigurationChanged(newConfig: Configuration) {
    super.onConfigurationChanged(newConfig)
    val night = resources.configuration.uiMode and Configuration.UI_MODE_NIGHT_MASK
    WindowInsetsControllerCompat(window, window.decorView).isAppearanceLightNavigationBars =
      night != Configuration.UI_MODE_NIGHT_YES
  }
`,
    )
    changed.modResults.contents = changed.modResults.contents.replace(
      'import android.os.Build\n',
      `import android.content.Intent
import android.content.res.Configuration
import android.os.Build
import androidx.core.view.WindowInsetsControllerCompat
`,
    )
    return changed
  })

/**
 * Colours of what Android draws itself: the window during startup, the text cursor, the buttons of dialogs.
 */
const SYSTEM_COLORS = [
  {name: 'splashscreen_background', light: '#fffefb', dark: '#221f1c'},
  {name: 'colorAccent', light: '#c47a11', dark: '#e8bd73'},
]
const STYLES = [
  ['Theme.App.SplashScreen', 'android:windowBackground', 'splashscreen_background'],
  ['AppTheme', 'android:windowBackground', 'splashscreen_background'],
  ['AppTheme', 'colorAccent', 'colorAccent'],
] as const

const withSystemColors: ConfigPlugin = app => {
  const {Colors, Styles} = AndroidConfig
  const light = withAndroidColors(app, changed => {
    for (const {name, light: value} of SYSTEM_COLORS)
      Colors.assignColorValue(changed.modResults, {name, value})
    return changed
  })
  const dark = withAndroidColorsNight(light, changed => {
    for (const {name, dark: value} of SYSTEM_COLORS)
      Colors.assignColorValue(changed.modResults, {name, value})
    return changed
  })
  return withAndroidStyles(dark, changed => {
    for (const [style, name, color] of STYLES) {
      const item = {add: true, parent: {name: style}, name, value: `@color/${color}`}
      Styles.assignStylesValue(changed.modResults, item)
    }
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
    intentFilters: [
      {
        action: 'VIEW',
        autoVerify: true,
        category: ['BROWSABLE', 'DEFAULT'],
        // Paths of the links in emails.
        data: ['/verify-email', '/invite/', '/invites/'].map(pathPrefix => ({
          scheme: 'https',
          host: webHost,
          pathPrefix,
        })),
      },
    ],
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
    // One script for all routes, so that every tab also opens offline.
    ['expo-router', {root: './src/routes', asyncRoutes: false, sitemap: false}],
    ['expo-build-properties', {android: {usesCleartextTraffic: !isRelease}}],
    ['expo-secure-store', {configureAndroidBackup: false, faceIDPermission: false}],
    'expo-font',
    // No supported language is written from right to left.
    ['expo-localization', {supportsRTL: false}],
    'expo-sqlite',
    'expo-web-browser',
    'expo-status-bar',
    ['expo-audio', {enableBackgroundRecording: true, enableBackgroundPlayback: false}],
    [
      'expo-notifications',
      {defaultChannel: 'default', icon: './assets/images/notification.png', color: '#D97824'},
    ],
    // Don't set `microphonePermission: false`: it would remove the permission from the whole app.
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

export default withSystemColors(
  withMainActivityPatches(withHandledConfigChanges(withoutTransfer(config))),
)
