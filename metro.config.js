const path = require('node:path')
const {getDefaultConfig} = require('expo/metro-config')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

writeEditorPage()

/** Parts of packages that no build ever runs, by how their own package names them. */
const UNUSED = [
  // Compares versions of packages while developing.
  /platform-specific\/workletsVersion/,
  // The router's own header, list of routes and previews of links: the app draws no such thing.
  /\.\/Header\/Header$/,
  /\.\/views\/Sitemap$/,
  /\.\/LinkWithPreview$/,
  /\.\/preview\/HrefPreview$/,
]

const svgOfBrowser = path.join(__dirname, 'src/platform/svg.web.ts')

const config = getDefaultConfig(__dirname)

config.resolver.resolveRequest = (context, name, platform) => {
  if (platform === 'web') {
    if (name === 'react-native-svg') return {type: 'sourceFile', filePath: svgOfBrowser}
    if (!context.dev && UNUSED.some(part => part.test(name))) return {type: 'empty'}
  }
  return context.resolveRequest(context, name, platform)
}

module.exports = config
