const {readFileSync, writeFileSync} = require('node:fs')
const path = require('node:path')
const {buildSync} = require('esbuild')

const folder = path.join(__dirname, '..', 'src', 'note-editor', 'page')

/**
 * Bundles the note editor's page, a separate program, into a module that exports its code as a string. The
 * app loads it when the first note is opened. Git ignores the file, so every build writes it first.
 */
function writeEditorPage() {
  const {outputFiles} = buildSync({
    entryPoints: [path.join(folder, 'main.ts')],
    bundle: true,
    minify: true,
    format: 'esm',
    target: 'es2022',
    write: false,
    // Hermes stores a string with any non-ASCII character in two bytes per character.
    charset: 'ascii',
    loader: {'.woff2': 'dataurl'},
    define: {'process.env.NODE_ENV': '"production"'},
    logLevel: 'error',
  })
  const ascii = outputFiles[0].text.replace(
    /[^\0-\x7f]/g,
    letter => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )
  const text = `export const editorCode = ${JSON.stringify(ascii)}\n`
  const file = path.join(folder, 'editorCode.js')
  // Writing an unchanged file would make watchers rebuild.
  try {
    if (readFileSync(file, 'utf8') === text) return
  } catch {}
  writeFileSync(file, text)
}

module.exports = {writeEditorPage}
