/** Measures typing latency in a long note, compared with a minimal editor of the same libraries. */
import {buildSync} from 'esbuild'
import type {Frame, Page} from 'playwright-core'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {CPU_THROTTLING_RATE} from './cpuThrottlingRate'
import {median} from './median'

const PARAGRAPHS = 1000
/** Every round uses freshly loaded pages. */
const ROUNDS = 3
/** The two editors alternate, so that a busy moment of the machine affects both. */
const TURNS = 5
const KEYS_PER_TURN = 21
const GOAL = 1.25

const lines = Array.from(
  {length: PARAGRAPHS},
  (_, index) => `${index + 1}. В каждом абзаце этой заметки стоит по одному обычному предложению.`,
)
const content = {
  type: 'doc',
  content: lines.map(text => ({type: 'paragraph', content: [{type: 'text', text}]})),
}

const noteIds = {
  own: 'be000000-0000-4000-8000-000000000001',
  shared: 'be000000-0000-4000-8000-000000000002',
}

function fill({service}: World) {
  const control = service.control!
  const ask = (method: string, path: string, body?: object, account = demoAccount.email) =>
    control.requestAs({account, method, path, body}).body
  for (const [title, id] of Object.entries(noteIds))
    ask('PUT', `/notes/${id}`, {title, text: lines.join('\n'), content, updatedAt: null})
  const guest = 'guest@example.com'
  ask('POST', '/auth/register/email', {email: guest, password: 'correct horse 1', name: 'Guest'})
  const token = new URL(control.mails({to: guest}).at(-1)!.link!).searchParams.get('token')
  ask('POST', '/auth/confirm/email', {token})
  const access = `/note-sharing/access/${noteIds.shared}/invites`
  const {inviteUrl} = ask('POST', access, {role: 'editor'}) as {inviteUrl: string}
  ask('POST', `/note-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`, undefined, guest)
}

interface OpenEditor {
  page: Page
  frame: Frame
}

/** Records the time from each key press to the frame that shows its letter. */
async function watchTyping({page, frame}: OpenEditor) {
  const client = await page
    .context()
    .newCDPSession(frame)
    .catch(() => page.context().newCDPSession(page))
  await frame.locator('p').nth(3).click()
  await client.send('Emulation.setCPUThrottlingRate', {rate: CPU_THROTTLING_RATE})
  await frame.evaluate(() => {
    const times: number[] = []
    Object.assign(globalThis, {times})
    addEventListener(
      'keydown',
      event =>
        requestAnimationFrame(() => {
          // The message arrives after that frame has been painted.
          const channel = new MessageChannel()
          channel.port1.onmessage = () => times.push(performance.now() - event.timeStamp)
          channel.port2.postMessage(null)
        }),
      true,
    )
  })
}

async function type({page}: OpenEditor) {
  // Browsers throttle painting in background pages.
  await page.bringToFront()
  await page.waitForTimeout(300)
  for (let key = 0; key < KEYS_PER_TURN; key++) {
    await page.keyboard.press('a')
    await page.waitForTimeout(60)
  }
}

/** Returns the 95th percentile of the latencies. */
async function getSlowLatency({frame}: OpenEditor) {
  const times = await frame.evaluate(() => (globalThis as unknown as {times: number[]}).times)
  // Skips each turn's first key, which includes switching pages.
  const typed = times.filter((_, key) => key % KEYS_PER_TURN > 0).toSorted((a, b) => a - b)
  return typed[Math.floor(typed.length * 0.95)]!
}

async function openBareEditor(page: Page, isShared: boolean): Promise<OpenEditor> {
  const {outputFiles} = buildSync({
    entryPoints: [new URL('bareEditor.ts', import.meta.url).pathname],
    bundle: true,
    minify: true,
    write: false,
  })
  await page.setContent(
    '<style>.ProseMirror { white-space: pre-wrap; height: 90vh; overflow: auto; }</style>',
  )
  await page.addScriptTag({content: outputFiles[0]!.text})
  await page.evaluate(
    ([document, shared]) =>
      (globalThis as unknown as {startBareEditor: (...given: unknown[]) => void}).startBareEditor(
        document,
        shared,
      ),
    [content, isShared] as const,
  )
  return {page, frame: page.mainFrame()}
}

async function openNote(page: Page, world: World, noteId: string): Promise<OpenEditor> {
  await page.goto(`${world.appOrigin}/notes?openNoteId=${noteId}`)
  const editor = page.frameLocator('iframe').locator('.ProseMirror[contenteditable="true"]')
  await editor.locator('p').first().waitFor()
  await world.settled()
  return {page, frame: page.frames()[1]!}
}

export async function bench() {
  const world = await startWorld()
  try {
    fill(world)
    const page = await world.open('/')
    await signIn(page)
    for (const [name, noteId] of Object.entries(noteIds)) {
      const rounds: {ours: number; bare: number}[] = []
      for (let round = 0; round < ROUNDS; round += 1) {
        const ours = await openNote(page, world, noteId)
        // A new page gets its own process, as the note's iframe does.
        const bare = await openBareEditor(await page.context().newPage(), name === 'shared')
        for (const editor of [ours, bare]) await watchTyping(editor)
        for (let turn = 0; turn < TURNS; turn += 1)
          for (const editor of [ours, bare]) await type(editor)
        rounds.push({ours: await getSlowLatency(ours), bare: await getSlowLatency(bare)})
        await bare.page.close()
      }
      const time = median(rounds.map(({ours}) => ours))
      const ratio = median(rounds.map(({ours, bare}) => ours / bare))
      console.log(
        `Typing in ${name === 'shared' ? 'a shared note' : 'a note'} of ${PARAGRAPHS} paragraphs: ${time.toFixed(0)} ms from key to painted letter for 95 of 100, processor slowed ${CPU_THROTTLING_RATE} times; ${ratio.toFixed(2)} times the barest editor (goal ${GOAL})`,
      )
    }
  } finally {
    await world.close()
  }
}
