const {readFileSync, writeFileSync} = require('node:fs')
const path = require('node:path')
const {buildSync} = require('esbuild')

const folder = path.join(__dirname, '..', 'src', 'note-editor', 'page')

/**
 * Builds the note editor's page, a program of its own, into a module with its text, which the app loads
 * when the first note is opened. Git doesn't know that file, so every build writes it first.
 */
function writeEditorPage() {
  const {outputFiles} = buildSync({
    entryPoints: [path.join(folder, 'main.ts')],
    bundle: true,
    minify: true,
    format: 'esm',
    target: 'es2022',
    write: false,
    // One letter more than ASCII has would double the text's size on the phone.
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
  // An unchanged file isn't written, or whoever watches it would build again.
  try {
    if (readFileSync(file, 'utf8') === text) return
  } catch {}
  writeFileSync(file, text)
}

module.exports = {writeEditorPage}
