import type {ExpoConfig} from 'expo/config'

const isRelease = process.env.TANDEO_RELEASE === '1'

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
    adaptiveIcon: {
      foregroundImage: './assets/images/icon-foreground.png',
      backgroundColor: '#fff7ed',
    },
    permissions: ['android.permission.USE_BIOMETRIC', 'android.permission.VIBRATE'],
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
  ],
  experiments: {typedRoutes: false, reactCompiler: true},
}

export default config
