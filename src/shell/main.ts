/**
 * The app's entry point. Fonts and cached data are imported first, so that they load while the remaining
 * modules are evaluated.
 */
// Must be the first import for fast refresh to work.
import '@expo/metro-runtime'
import '@/platform/fonts'
import './start'
import 'expo-router/entry'
