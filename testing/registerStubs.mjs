// Runs the app's code without UI in plain Node, without Jest: `node --import ./testing/registerStubs.mjs`.
import {registerHooks} from 'node:module'
import {fileURLToPath} from 'node:url'

const stub = name => fileURLToPath(new URL(`stubs/${name}.ts`, import.meta.url))

const stubs = {
  '@/platform/deviceFacts': stub('deviceFacts'),
  'expo-crypto': stub('crypto'),
  'expo-localization': stub('localization'),
  'expo-sqlite/kv-store': stub('kvStore'),
}

globalThis.__DEV__ = true
registerHooks({
  resolve: (name, context, next) => next(stubs[name] ?? name, context),
})
