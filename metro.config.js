const path = require('node:path')
const {getDefaultConfig} = require('expo/metro-config')
const {writeEditorPage} = require('./scripts/editorPage.cjs')

writeEditorPage()

/**
 * What the browser would load before its first screen and never use, by the names under which packages
 * ask for it: most pass everything on from one file, and whoever wants a part gets the whole.
 */
const UNUSED = [
  // Compares versions of packages while developing.
  /\/workletsVersion\.js$/,
  // The router's own header and tabs with their buttons, list of routes, error, page for an address that
  // isn't there, hints while developing, previews of links, and page head.
  /^\.\/(Header\/Header(BackButton|Background|Button|Title)?|Badge|Button|BottomTabItem)$/,
  /^\.\/(toolbar|stack-utils\/toolbar\/StackToolbar)$/,
  /^\.\/((views\/)?(Sitemap|ErrorBoundary|Unmatched|Toast)|LinkWithPreview|preview\/HrefPreview)$/,
  /\/vendor\/react-helmet-async\/lib$/,
  // Kinds of gestures that the app doesn't know.
  /^\.\/handlers\/(Fling|Hover|Manual|Pinch|Rotation)GestureHandler$/,
  // Ready-made movements of what comes and goes: ours are drawn by hand.
  /^\.\/(layoutReanimation|screenTransition)\/index\.js$/,
  /^\.\/animation\/[A-Z]\w+\.js$/,
  // What measures packages.
  /^\.\/(component\/PerformanceMonitor\.js|benchmark\/\w+)$/,
  // Controls and lists that the app takes from their own files, or not at all.
  /^\.\/exports\/(Button|CheckBox|Clipboard|PanResponder|Picker|ProgressBar|Share|Switch|Touchable\w*)$/,
  /\/(exports|components?)\/(Animated)?(FlatList|SectionList|VirtualizedList)(\.js)?$/,
]

const standsFor = file => ({
  type: 'sourceFile',
  filePath: path.join(__dirname, 'src/platform', file),
})

const config = getDefaultConfig(__dirname)

config.resolver.resolveRequest = (context, name, platform) => {
  if (platform === 'web') {
    if (name === 'react-native-svg') return standsFor('svg.web.ts')
    const isUnused =
      !context.dev &&
      context.originModulePath.includes('node_modules') &&
      UNUSED.some(part => part.test(name))
    if (isUnused) return standsFor('bundlerStub.web.tsx')
  }
  // The same code a second time, in the form of old modules.
  const once = name.replace(/^react-native-web\/dist\/cjs\//, 'react-native-web/dist/')
  return context.resolveRequest(context, once, platform)
}

module.exports = config
