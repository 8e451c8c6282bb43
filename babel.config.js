const path = require('node:path')

const src = path.join(__dirname, 'src')

/** Layers below the translated texts, which therefore can't import them. */
const layersWithoutTexts = ['platform', 'i18n'].map(folder => path.join(src, folder) + path.sep)

const canUseTexts = file =>
  file?.startsWith(src + path.sep) && !layersWithoutTexts.some(folder => file.startsWith(folder))

/**
 * Replaces the React Compiler's memo cache with our own, which is cleared when the language changes. This
 * is done per file because Metro resolves an import once for a whole folder.
 */
const replaceCompilerRuntime = () => ({
  visitor: {
    ImportDeclaration({node: {source}}, {filename}) {
      if (source.value === 'react/compiler-runtime' && canUseTexts(filename))
        source.value = '@/i18n/compilerRuntime'
    },
  },
})

/** Jest needs a Node flag for `import()`, so tests load lazy modules with `require`. */
const importByRequire = ({template}) => {
  const requireModule = template.expression('Promise.resolve().then(() => require(PATH))')
  return {
    visitor: {
      ImportExpression: path => void path.replaceWith(requireModule({PATH: path.node.source})),
      CallExpression(path) {
        if (path.node.callee.type === 'Import')
          path.replaceWith(requireModule({PATH: path.node.arguments[0]}))
      },
    },
  }
}

module.exports = api => {
  const isBrowser = api.caller(caller => caller?.platform === 'web')
  return {
    // The preset would add the worklets plugin without our options, so it is added below.
    presets: [['babel-preset-expo', {worklets: false}]],
    plugins: [
      replaceCompilerRuntime,
      ...(api.env('test') ? [importByRequire] : []),
      ['react-native-worklets/plugin', {omitNativeOnlyData: isBrowser}],
    ],
  }
}
