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
  // Some packages import the CommonJS build, which would bundle React Native Web twice.
  const moduleName = name.replace(/^react-native-web\/dist\/cjs\//, 'react-native-web/dist/')
  return context.resolveRequest(context, moduleName, platform)
}

module.exports = config
