const path = require('node:path')

const src = path.join(__dirname, 'src')

/** Components that draw texts forget them when the language changes; providers keep their memory. */
const drawsTexts = file =>
  file?.startsWith(src) && file.endsWith('.tsx') && !/(Provider|Coordinator)\.tsx$/.test(file)

/**
 * Gives those components a memory of our own in place of React's. It happens file by file here,
 * because the bundler resolves an import once for a whole folder.
 */
const textsFollowTheLanguage = () => ({
  visitor: {
    ImportDeclaration({node: {source}}, {filename}) {
      if (source.value === 'react/compiler-runtime' && drawsTexts(filename))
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
