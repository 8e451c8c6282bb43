const path = require('node:path')
const {getDefaultConfig} = require('expo/metro-config')

const config = getDefaultConfig(__dirname)
const src = path.join(__dirname, 'src')

/** Components that draw texts forget them when the language changes; providers keep their memory. */
const drawsTexts = file =>
  file.startsWith(src) && file.endsWith('.tsx') && !/(Provider|Coordinator)\.tsx$/.test(file)

config.resolver.resolveRequest = (context, name, platform) =>
  name === 'react/compiler-runtime' && drawsTexts(context.originModulePath)
    ? {type: 'sourceFile', filePath: path.join(src, 'i18n/compilerRuntime.ts')}
    : context.resolveRequest(context, name, platform)

module.exports = config
