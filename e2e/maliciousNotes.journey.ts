/** Malicious or damaged notes: each must open, execute no script and lose no content. */
import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, until, type World} from './world'

/**
 * Without mark arguments, `marks` is an empty array, not undefined.
 */
const text = (content: string, ...marks: object[]) => ({type: 'text', text: content, marks})
const paragraph = (...content: object[]) => ({type: 'paragraph', content})

/** If executed, changes the page's title and sends a message to the app. */
const attack = `document.title='ran';parent.postMessage('ran','*')`

/**
 * The key is the test's name, the note's title and, by its position, the source of the note's id.
 */
const notes: Record<string, unknown[]> = {
  'a script as text': [
    paragraph(text(`</script><script>${attack}</script><img src=x onerror="${attack}">`)),
  ],
  'a link that is a script': [
    paragraph(text('press', {type: 'link', attrs: {href: `javascript:${attack}`}})),
  ],
  'images that are scripts': [
    {type: 'image', attrs: {src: `x" onerror="${attack}`}},
    {
      type: 'image',
      attrs: {
        src: `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" onload="${attack}"/>`,
      },
    },
  ],
  'a recording that is a script': [
    {
      type: 'audioBlock',
      attrs: {id: `"><script>${attack}</script>`, audioUrl: `javascript:${attack}`},
    },
  ],
  'a block of a newer app': [{type: 'mystery', attrs: {x: 1}, content: [paragraph(text('kept'))]}],
  'an unknown mark': [paragraph(text('kept', {type: 'sparkle'}))],
  'half an emoji': [paragraph(text('cut \ud83d off'))],
  'nothing but rubbish': [{}, {type: 7}, {type: 'text'}],
  'two megabytes': Array.from({length: 4000}, (_, line) =>
    paragraph(text(`${line} ${'слово '.repeat(80)}`)),
  ),
}

let world: World
let page: Page
// The notes are stored before the app opens, so it receives them as existing data. `put` is
// declared further down, which works because the call comes after an `await`, when the module has
// finished loading.
before(async () => {
  world = await startWorld()
  for (const [title, content] of Object.entries(notes)) put(title, content)
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

/**
 * Derives the id from the position in `notes`: 'a link that is a script' has index 1 and gets an
 * id that ends in `000000000001`. A title that isn't in `notes` would give index -1 and a
 * malformed id.
 */
const idOf = (title: string) =>
  `00000000-0000-4000-8000-${String(Object.keys(notes).indexOf(title)).padStart(12, '0')}`

/**
 * Talks to the service directly as the demo account, without the browser, so the result shows what
 * is stored and not what the editor displays.
 */
const ask = (method: string, title: string, body?: object) =>
  world.service.control!.requestAs({
    account: demoAccount.email,
    method,
    path: `/notes/${idOf(title)}`,
    body,
  }).body as {content: {content: unknown[]}}

const put = (title: string, content: unknown[]) =>
  ask('PUT', title, {title, text: '', content: {type: 'doc', content}, updatedAt: null})

for (const title of Object.keys(notes))
  test(title, async () => {
    const before = ask('GET', title).content
    const said: string[] = []
    // A dialog must be answered, because the page stays blocked while it is open.
    page.on('dialog', dialog => {
      said.push(dialog.message())
      void dialog.dismiss()
    })
    await page.goto(`${world.appOrigin}/notes?openNoteId=${idOf(title)}`)
    const editor = page.frameLocator('iframe').locator('.ProseMirror')
    await editor.waitFor()
    // `all()` doesn't wait and may return an empty list, so `link` is undefined for notes without
    // a link.
    const [link] = await editor.locator('a').all()
    await link?.click()
    // Leaves time for scripts that run by themselves.
    await page.waitForTimeout(500)
    // The editor's frame is the one beside the main frame. Had the code in `attack` run there, the
    // title would be 'ran'.
    const frame = page.frames().find(one => one !== page.mainFrame())
    equal(await frame?.title(), 'Tandeo note editor')
    deepEqual(said, [])

    // The note is editable, and saving changes nothing but the new text.
    await editor.press('Control+End')
    await editor.press('Enter')
    await page.keyboard.type('Дописано')
    await page.keyboard.press('Escape')
    await page.locator('iframe').waitFor({state: 'detached'})
    const isSaved = () => JSON.stringify(ask('GET', title).content).includes('Дописано')
    await until(isSaved)
    const after = ask('GET', title).content
    // Blocks after the original ones are cut off, which leaves out the added line. The text itself
    // is still compared, since `typesIn` drops just attributes and marks.
    deepEqual(
      after.content.slice(0, before.content.length).map(typesIn),
      before.content.map(typesIn),
    )
  })

/**
 * Returns the structure of a block without attributes and marks, because the editor adds missing
 * ones.
 */
const typesIn = (block: unknown) =>
  JSON.stringify(block, (key, value: unknown) =>
    key === 'attrs' || key === 'marks' ? undefined : value,
  )
