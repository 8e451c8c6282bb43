const path = require('node:path')
const {getDefaultConfig} = require('expo/metro-config')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

writeEditorPage()

const svgForWeb = {
  type: 'sourceFile',
  filePath: path.join(__dirname, 'src/platform/svg.web.ts'),
}

const config = getDefaultConfig(__dirname)

config.resolver.resolveRequest = (context, name, platform) => {
  if (platform === 'web' && name === 'react-native-svg') return svgForWeb
  // Packages that ask for the CommonJS build would bundle React Native Web a second time.
  const once = name.replace(/^react-native-web\/dist\/cjs\//, 'react-native-web/dist/')
  return context.resolveRequest(context, once, platform)
}

module.exports = config
