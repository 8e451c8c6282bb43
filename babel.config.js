const path = require('node:path')

const src = path.join(__dirname, 'src')

/** What stands below the texts, and so can't read any. */
const belowTexts = ['platform', 'i18n'].map(folder => path.join(src, folder) + path.sep)

const mayReadTexts = file =>
  file?.startsWith(src + path.sep) && !belowTexts.some(folder => file.startsWith(folder))

/**
 * Components and hooks get a memory of our own in place of React's: one that forgets its texts when the
 * language changes. It happens file by file here, because the bundler resolves an import once for a
 * whole folder.
 */
const textsFollowTheLanguage = () => ({
  visitor: {
    ImportDeclaration({node: {source}}, {filename}) {
      if (source.value === 'react/compiler-runtime' && mayReadTexts(filename))
        source.value = '@/i18n/compilerRuntime'
    },
  },
})

/** Jest's own `import()` needs a flag of Node's, so a test reads what is loaded later as all else. */
const importByRequire = ({template}) => {
  const read = template.expression('Promise.resolve().then(() => require(PATH))')
  return {
    visitor: {
      ImportExpression: path => void path.replaceWith(read({PATH: path.node.source})),
      CallExpression(path) {
        if (path.node.callee.type === 'Import')
          path.replaceWith(read({PATH: path.node.arguments[0]}))
      },
    },
  }
}

module.exports = api => {
  const isBrowser = api.caller(caller => caller?.platform === 'web')
  return {
    // The preset would add the plugin for animations without its options.
    presets: [['babel-preset-expo', {worklets: false}]],
    plugins: [
      textsFollowTheLanguage,
      ...(api.env('test') ? [importByRequire] : []),
      ['react-native-worklets/plugin', {omitNativeOnlyData: isBrowser}],
    ],
  }
}
