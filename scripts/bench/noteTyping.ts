/** What every key costs in a long note, beside the barest editor that the same libraries give. */
import {buildSync} from 'esbuild'
import type {Frame, Page} from 'playwright-core'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'

const PARAGRAPHS = 1000
const KEYS = 100
/** Ours and the barest editor take turns, so that a busy moment of the machine meets both. */
const ROUNDS = 3
/** Our stand-in for a phone. */
const SLOWED = 4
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

/** From each key to the frame that shows its letter. */
async function typingTimes(page: Page, frame: Frame): Promise<number[]> {
  const client = await page
    .context()
    .newCDPSession(frame)
    .catch(() => page.context().newCDPSession(page))
  await frame.locator('p').nth(3).click()
  await client.send('Emulation.setCPUThrottlingRate', {rate: SLOWED})
  await frame.evaluate(() => {
    const times: number[] = []
    Object.assign(globalThis, {times})
    addEventListener(
      'keydown',
      event =>
        requestAnimationFrame(() => {
          // The message comes after that frame has been painted.
          const channel = new MessageChannel()
          channel.port1.onmessage = () => times.push(performance.now() - event.timeStamp)
          channel.port2.postMessage(null)
        }),
      true,
    )
  })
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press('a')
    await page.waitForTimeout(60)
  }
  const times = await frame.evaluate(() => (globalThis as unknown as {times: number[]}).times)
  await client.send('Emulation.setCPUThrottlingRate', {rate: 1})
  return times
}

/** 95 of 100 are quicker. */
const slowest = (times: number[]) =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)]!

async function inBareEditor(page: Page, isShared: boolean) {
  const {outputFiles} = buildSync({
    entryPoints: [new URL('bareEditor.ts', import.meta.url).pathname],
    bundle: true,
    minify: true,
    write: false,
  })
  await page.goto('about:blank')
  await page.setContent(
    '<style>.ProseMirror { white-space: pre-wrap; height: 90vh; overflow: auto; }</style>',
  )
  await page.addScriptTag({content: outputFiles[0]!.text})
  await page.evaluate(
    ([document, binds]) =>
      (globalThis as unknown as {startBareEditor: (...given: unknown[]) => void}).startBareEditor(
        document,
        binds,
      ),
    [content, isShared] as const,
  )
  return typingTimes(page, page.mainFrame())
}

async function inNote(page: Page, world: World, noteId: string) {
  await page.goto(`${world.appOrigin}/notes?openNoteId=${noteId}`)
  const editor = page.frameLocator('iframe').locator('.ProseMirror[contenteditable="true"]')
  await editor.locator('p').first().waitFor()
  await world.settled()
  return typingTimes(page, page.frames()[1]!)
}

export async function benchNoteTyping() {
  const world = await startWorld()
  try {
    fill(world)
    const page = await world.open('/')
    await signIn(page)
    for (const [name, noteId] of Object.entries(noteIds)) {
      const ours: number[] = []
      const bare: number[] = []
      for (let round = 0; round < ROUNDS; round += 1) {
        ours.push(...(await inNote(page, world, noteId)))
        bare.push(...(await inBareEditor(page, name === 'shared')))
      }
      const time = slowest(ours)
      console.log(
        `Typing in ${name === 'shared' ? 'a shared note' : 'a note'} of ${PARAGRAPHS} paragraphs: ${time.toFixed(0)} ms from key to painted letter for 95 of 100, processor slowed ${SLOWED} times; ${(time / slowest(bare)).toFixed(2)} times the barest editor (goal ${GOAL})`,
      )
    }
  } finally {
    await world.close()
  }
}
