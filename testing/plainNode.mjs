// Lets the app's engines run in plain Node, without Jest: `node --import ./testing/plainNode.mjs`.
import {registerHooks} from 'node:module'
import {fileURLToPath} from 'node:url'

const standIns = {
  'expo-localization': fileURLToPath(new URL('standIns/localization.ts', import.meta.url)),
}

globalThis.__DEV__ = true
registerHooks({
  resolve: (name, context, next) => next(standIns[name] ?? name, context),
})
