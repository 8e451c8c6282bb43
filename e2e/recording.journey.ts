/*
 * Records calls with a browser microphone and follows them until they are notes in the service,
 * through tab changes, a full disk, lost connections and restarts. Dialog buttons drive the
 * recording, and the service's request log and stored notes confirm the result. The helpers read
 * the shared `page` variable when they are called, so they keep working after a restart has
 * replaced it. Notes of the first test remain during the second, which therefore compares counts
 * instead of expecting one note.
 */
import {deepEqual, equal, match, ok} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, until, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld({hasMicrophone: true})
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

interface StoredNote {
  title: string
  kind?: string
  audioUrl?: string
}

const control = () => world.service.control!
const ask = <Body>(method: string, path: string, body?: unknown) =>
  control().requestAs({account: demoAccount.email, method, path, body}).body as Body
const callNotes = () => ask<StoredNote[]>('GET', '/notes').filter(({kind}) => kind === 'call')
const uploads = () => control().requests({path: '/notes/call-note'}).length

/** The button shown on every screen. The confirmation dialog has its own. */
const stopButton = () => page.locator('#root').getByRole('button', {name: 'Завершить запись'})
const press = (name: string) =>
  page.getByRole('dialog').getByRole('button', {name, exact: true}).click()

async function startFromQuickCreate() {
  await page.getByTestId('smart-capture-fab').click()
  await press('Запись встречи')
}
/** The browser saves the recording once per second. */
const speak = () => page.waitForTimeout(2500)
/**
 * The old page can't be used after this, so `page` must be assigned again before another helper
 * runs.
 */
async function restart() {
  await world.restart()
  page = await world.open('/')
}

/** Makes every attempt to store audio fail, as on a full disk. Runs in the page. */
function fillDisk() {
  // Replaces `put` for all object stores, but changes the outcome just for `pieces`. There `put`
  // itself still works, and the failure comes when the transaction is to be committed: `commit`
  // aborts it instead.
  const {prototype} = IDBObjectStore
  const put = Reflect.get(prototype, 'put') as (value: unknown, key?: IDBValidKey) => IDBRequest
  prototype.put = function (value, key) {
    const {name, transaction} = this
    if (name === 'pieces') transaction.commit = () => transaction.abort()
    return put.call(this, value, key)
  }
}

test('a call recorded while changing tabs, with a full disk and partly offline, becomes one note with audio', async () => {
  await page.evaluate(fillDisk)
  await startFromQuickCreate()
  await press('Разрешить и начать запись')
  await stopButton().waitFor()
  await page.getByRole('tab', {name: 'Календарь', exact: true}).click()
  await world.setOffline(true)
  await page.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await speak()
  await stopButton().click()
  // The first press of the stop button is taken back in the dialog, and recording must go on. The
  // second one is confirmed.
  await press('Продолжить запись')
  await stopButton().click()
  await press('Завершить запись')
  await page.getByText('Сохранить аудиозапись?').waitFor()
  // Nothing may be uploaded before the user has chosen whether to keep the audio.
  equal(uploads(), 0)

  // The device is still offline, so this attempt must fail and offer a retry with the recording
  // intact.
  await press('Сохранить аудио')
  await page.getByText('Ошибка сети').waitFor()
  await world.setOffline(false)
  await press('Повторить')
  await press('Открыть заметку')
  await page.getByRole('textbox', {name: 'Без названия'}).waitFor()
  const [note, ...others] = callNotes()
  deepEqual(others, [])
  const sound = await fetch(world.serviceOrigin + note!.audioUrl)
  match(sound.headers.get('content-type')!, /^audio\//)
  // The size shows that real sound arrived, although storing it on the device failed.
  ok((await sound.arrayBuffer()).byteLength > 5000)
})

interface Phone {
  permission: string
  scheduled?: {id: string; title: string; date: string; data: object}[]
}
type PhoneWindow = typeof globalThis & {tandeoTestStubs: {notifications: Phone}}

test('a call recording started from its notification survives two app terminations', async () => {
  // Leaves the app first, so that the stub with the granted permission exists before the app's
  // scripts start again.
  await page.goto('about:blank')
  await page.addInitScript(() =>
    Object.assign(globalThis, {tandeoTestStubs: {notifications: {permission: 'granted'}}}),
  )
  await page.goto(world.appOrigin)
  await page.waitForFunction(
    () => (globalThis as PhoneWindow).tandeoTestStubs.notifications.scheduled?.length,
  )
  await press('Не сейчас')
  // The card "The note is ready" stays open while the next call starts.
  await startFromQuickCreate()
  await stopButton().click()
  await press('Завершить запись')
  await press('Не сохранять аудио')
  await page.getByText('Заметка готова').waitFor()
  // Imitates a tap on the first scheduled notification by dispatching the event with that
  // notification's own ID and data.
  const title = await page.evaluate(() => {
    const [call] = (globalThis as PhoneWindow).tandeoTestStubs.notifications.scheduled!
    const detail = {notificationId: call!.id, actionId: 'startRecording', data: call!.data}
    dispatchEvent(new CustomEvent('notification-tap', {detail}))
    return call!.title
  })
  await stopButton().waitFor()
  await speak()

  // Counted before the recording is sent, so that the comparison below measures this call alone.
  const before = callNotes().length
  await restart()
  // The long delay keeps the reply away while the service already creates the note, which leaves
  // time to restart the app in between.
  control().intercept({path: '/notes/call-note', delayMs: 60_000})
  await press('Не сохранять аудио')
  await page.getByText('Обрабатываем запись…').waitFor()
  await until(() => callNotes().length > before)

  // The response was lost. A retry sends the same idempotency key and gets the same note.
  await restart()
  await press('Повторить')
  await press('Открыть заметку')
  // One more note, not two: the first attempt and the retry led to the same one.
  equal(callNotes().length, before + 1)
  // The notification's title contains the name of the note, which tells it apart from the notes of
  // earlier calls.
  const note = callNotes().find(({title: name}) => title.includes(name))
  ok(note && !note.audioUrl)
  await page.goto(world.appOrigin)
  await page.getByTestId('smart-capture-fab').waitFor()
  // A dialog could open late, so an immediate count of zero would prove nothing.
  await page.waitForTimeout(1500)
  equal(await page.getByText('Сохранить аудиозапись?').count(), 0)
})
