// Lets the app's engines run in plain Node, without Jest: `node --import ./testing/plainNode.mjs`.
import {registerHooks} from 'node:module'
import {fileURLToPath} from 'node:url'

const standIn = name => fileURLToPath(new URL(`standIns/${name}.ts`, import.meta.url))

const standIns = {
  '@/platform/deviceFacts': standIn('deviceFacts'),
  'expo-localization': standIn('localization'),
  'expo-sqlite/kv-store': standIn('kvStore'),
}

globalThis.__DEV__ = true
registerHooks({
  resolve: (name, context, next) => next(standIns[name] ?? name, context),
})
