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

/**
 * Else larger or bolder letters, a mouse or a desk's screen would start the app anew, and what was being typed
 * would be gone.
 */
const OWN_CHANGES = ['fontScale', 'fontWeightAdjustment', 'touchscreen', 'navigation', 'colorMode']

const withOwnChanges: ConfigPlugin = app =>
  withAndroidManifest(app, changed => {
    const {$: attributes} = AndroidConfig.Manifest.getMainActivityOrThrow(changed.modResults)
    const handled = new Set(attributes['android:configChanges']?.split('|'))
    for (const change of OWN_CHANGES) handled.add(change)
    attributes['android:configChanges'] = [...handled].join('|')
    return changed
  })

const FIRST_START = '    super.onCreate(null)\n  }\n'

/**
 * An app that Android has ended begins anew with the link or push that first started it, and the one that
 * was tapped just now would be dropped, since nobody listens yet.
 *
 * The system's three buttons would keep the colours of the start: a bright strip below an app that has turned
 * dark since.
 */
const withOwnActivity: ConfigPlugin = app =>
  withMainActivity(app, changed => {
    const {contents} = changed.modResults
    // The project is there already.
    if (contents.includes('isBeginning')) return changed
    if (!contents.includes(FIRST_START))
      throw new Error('The main activity begins differently now.')
    changed.modResults.contents = contents.replace(
      FIRST_START,
      `    val isReturn = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isReturn) setIntent(Intent(Intent.ACTION_MAIN))
${FIRST_START}
  private var isBeginning = true

  override fun onNewIntent(intent: Intent) {
    if (isBeginning) setIntent(intent)
    super.onNewIntent(intent)
  }

  override fun onResume() {
    isBeginning = false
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

/** Of what the system draws: the window before the first screen, the cursor, the buttons of its dialogs. */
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
        // Where the links in mails lead.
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
    // One script for every route: a tab must open without a connection, too.
    ['expo-router', {root: './src/routes', asyncRoutes: false, sitemap: false}],
    ['expo-build-properties', {android: {usesCleartextTraffic: !isRelease}}],
    ['expo-secure-store', {configureAndroidBackup: false, faceIDPermission: false}],
    'expo-font',
    // None of its languages is written from right to left.
    ['expo-localization', {supportsRTL: false}],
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

export default withSystemColors(withOwnActivity(withOwnChanges(withoutTransfer(config))))
