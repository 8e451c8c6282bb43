/** Measures dropped frames in a long conversation while an answer is streamed, in Chromium. */
import {signIn, startWorld} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {longestFrameDuring} from './longestFrame'
import {median} from './median'

const MESSAGES = 50
const ROUNDS = 7
const CHUNKS = 40
/** The speed of a language model. */
const CHUNK_MS = 50

const paragraph =
  'Договорились проверить **смету**, сроки и то, кто за что отвечает.\n- смета\n- сроки\n'

export async function bench() {
  const world = await startWorld()
  try {
    const control = world.service.control!
    const sessionId = 'long'
    const createdAt = new Date().toISOString()
    const messageAt = (at: number) => ({
      id: `m${at}`,
      sessionId,
      role: at % 2 === 0 ? 'user' : 'assistant',
      text: at % 2 === 0 ? 'Что дальше?' : paragraph.repeat(8),
      createdAt,
    })
    const messages = Array.from({length: MESSAGES}, (_, at) => messageAt(at))
    const sessions = {items: [{id: sessionId, title: 'Длинная переписка', updatedAt: createdAt}]}
    control.intercept({path: '/ai-chat', times: 99, status: 200, body: sessions})
    control.intercept({path: '/ai-chat/*/messages', times: 99, status: 200, body: messages})

    const page = await world.open('/')
    await signIn(page)
    await page.getByRole('tab', {name: 'ИИ', exact: true}).click()
    await page.getByRole('button', {name: 'Открыть чат с ассистентом'}).click()
    await page.getByText('Что дальше?').first().waitFor()
    await world.settled()

    const pushChatEvent = (event: string, payload: object) =>
      control.pushEvent({account: demoAccount.email, event, payload: {sessionId, ...payload}})
    let sequence = 0
    const frames: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const messageId = `answer ${round}`
      pushChatEvent('ai:chat:user:created', {message: messageAt(MESSAGES + 2 * round)})
      await page.waitForTimeout(1000)
      const longest = await longestFrameDuring(page, async () => {
        for (let chunk = 0; chunk < CHUNKS; chunk++) {
          sequence += 1
          const text = chunk % 8 === 7 ? 'и так далее.\n- ' : 'ещё несколько слов '
          pushChatEvent('ai:chat:assistant:delta', {messageId, sequence, text})
          await page.waitForTimeout(CHUNK_MS)
        }
      })
      frames.push(longest)
      pushChatEvent('ai:chat:assistant:completed', {message: {...messageAt(1), id: messageId}})
    }
    console.log(
      `Conversation of ${MESSAGES} messages: longest frame while an answer comes ${median(frames).toFixed(0)} ms in the median round (goal 25; worst ${Math.max(...frames).toFixed(0)})`,
    )
  } finally {
    await world.close()
  }
}
