// Renders the app's PNG images from their SVG sources. Run it after changing one of them:
//   npx tsx scripts/export-assets.ts [name …]
// Needs Chromium (on PATH or in CHROMIUM_PATH). With pngquant on PATH, the files are a third of the size.
import {execFileSync} from 'node:child_process'
import {mkdirSync, readFileSync, writeFileSync} from 'node:fs'
import {dirname, join} from 'node:path'
import {chromium} from 'playwright-core'
import {findChromium} from '../e2e/chromium'
import {root, run} from './command'

const assets = join(root, 'assets')

/** All images with their size in pixels. */
const pictures = [
  {name: 'icon', width: 1024, height: 1024, opaque: true},
  {name: 'icon-foreground', width: 1024, height: 1024},
  {name: 'notification', width: 96, height: 96},
  {name: 'favicon', width: 96, height: 96},
  {name: 'logo', width: 184, height: 192},
  {name: 'logo-dark', width: 184, height: 192},
  // Only soft gradients, so a small image can be stretched over a large screen.
  {name: 'auth-bg', width: 1440, height: 900, opaque: true},
  {name: 'auth-bg-tablet', width: 820, height: 1180, opaque: true},
  {name: 'auth-bg-mobile', width: 585, height: 1266, opaque: true},
  {name: 'agent-actions/agents-empty', width: 546, height: 546},
  {name: 'agent-actions/agents-pair', width: 120, height: 120},
  {name: 'agent-actions/agents-many', width: 120, height: 120},
  ...Array.from({length: 21}, (_, index) => ({
    name: `agent-avatars/tandeo-agent-avatar-${String(index + 1).padStart(2, '0')}`,
    width: 216,
    height: 216,
  })),
]

const executablePath = findChromium()
if (!executablePath) {
  console.error('Chromium is missing: install it or name it in CHROMIUM_PATH.')
  process.exit(1)
}
const hasPngquant = (await run('pngquant', ['--version'])).ok

const wanted = process.argv.slice(2)
const unknown = wanted.filter(name => !pictures.some(picture => picture.name === name))
if (unknown.length > 0) {
  console.error(`No such picture: ${unknown.join(', ')}`)
  process.exit(1)
}

const browser = await chromium.launch({executablePath})
try {
  const page = await browser.newPage()
  for (const {name, width, height, opaque = false} of pictures) {
    if (wanted.length > 0 && !wanted.includes(name)) continue
    const source = readFileSync(join(assets, 'sources', `${name}.svg`), 'utf8')
    await page.setViewportSize({width, height})
    await page.setContent(
      `<style>html,body{margin:0}svg{display:block;width:100vw;height:100vh}</style>${source}`,
    )
    let png = await page.screenshot({omitBackground: !opaque})
    if (hasPngquant) {
      const options = ['--quality=70-98', '--speed=1', '--strip', '-']
      png = execFileSync('pngquant', options, {input: png, maxBuffer: 64 * 1024 * 1024})
    }
    const file = join(assets, 'images', `${name}.png`)
    mkdirSync(dirname(file), {recursive: true})
    writeFileSync(file, png)
    console.log(`${name}.png  ${Math.ceil(png.length / 1024)} KB`)
  }
} finally {
  await browser.close()
}
