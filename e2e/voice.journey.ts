import {deepEqual, equal} from 'node:assert/strict'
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
  await page.evaluate(listenToMicrophones)
})
after(() => closeAndAssertClean(world))

interface Microphones {
  opened: MediaStreamTrack[]
  isRefused: boolean
}

/** Records every microphone track that the app opens. Runs in the page. */
function listenToMicrophones() {
  const microphones: Microphones = {opened: [], isRefused: false}
  Object.assign(globalThis, {microphones})
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  navigator.mediaDevices.getUserMedia = async wishes => {
    if (microphones.isRefused) throw new DOMException('Permission denied', 'NotAllowedError')
    const stream = await open(wishes)
    microphones.opened.push(...stream.getTracks())
    return stream
  }
}
const getMicrophoneStates = () =>
  page.evaluate(() =>
    (globalThis as unknown as {microphones: Microphones}).microphones.opened.map(
      ({readyState}) => readyState,
    ),
  )
const waitForClosedMicrophones = () =>
  until(async () => !(await getMicrophoneStates()).includes('live'))

const dialog = () => page.getByRole('dialog').last()
const press = (name: string) => dialog().getByRole('button', {name, exact: true}).click()
const see = (text: string | RegExp) => dialog().getByText(text).first().waitFor()
const openCapture = () => page.getByTestId('smart-capture-fab').click()
async function closeCapture() {
  await page.keyboard.press('Escape')
  await dialog().waitFor({state: 'detached'})
}

const seeInField = (text: string) =>
  page.waitForFunction(
    wanted =>
      [...document.querySelectorAll('input, textarea')].some(
        field => (field as HTMLInputElement).value === wanted,
      ),
    text,
  )

/** Returns tomorrow's date in the user's time zone. */
const tomorrow = () =>
  new Date(Date.now() + 24 * 60 * 60_000).toLocaleDateString('sv', {timeZone: 'Europe/Berlin'})

const listOf = (kind: string) => {
  const {body} = world.service.control!.requestAs({
    account: demoAccount.email,
    method: 'GET',
    path: `/${kind}`,
  })
  return body as {title: string; scheduledAt?: string; start?: string}[]
}

test('without voice consent no microphone is opened', async () => {
  await openCapture()
  await press('Создать голосом')
  await press('Не сейчас')
  await dialog().getByRole('button', {name: 'Создать голосом'}).waitFor()
  deepEqual(await getMicrophoneStates(), [])
})

test('spoken items are created at the spoken time', async () => {
  world.service.control!.setSpeechScript({
    answers: [
      [
        {
          name: 'createTask',
          callId: 'milk',
          arguments: {
            title: 'Купить молоко',
            scheduledAt: `${tomorrow()}T10:00:00.000`,
            scheduledHasTime: true,
          },
        },
      ],
      [{name: 'editTask', arguments: {draftId: 'milk', title: 'Купить овсяное молоко'}}],
      [
        {
          name: 'createEvent',
          arguments: {title: 'Созвон с Анной', date: tomorrow(), start: '15:30', type: 'call'},
        },
        {name: 'createNote', arguments: {title: 'Рецепт', text: 'Овёс и вода'}},
      ],
    ],
  })
  await press('Создать голосом')
  await press('Разрешить и начать запись')
  await see('Купить молоко')
  await see('Купить овсяное молоко')
  await see('Рецепт')
  await press('Создать распознанные объекты')
  await dialog().waitFor({state: 'detached'})
  await waitForClosedMicrophones()

  await page.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await page.getByRole('button', {name: 'Открыть поиск задач'}).click()
  await page.getByTestId('tasks-search-input').fill('овсяное')
  await page.getByRole('heading', {name: 'Предстоящее: 1'}).waitFor()
  await page.getByText('Купить овсяное молоко', {exact: true}).waitFor()
  await page.getByRole('tab', {name: 'Заметки', exact: true}).click()
  await page.getByText('Рецепт', {exact: true}).waitFor()
  await world.settled()
  const hourOf = (time = '') => new Date(time).toLocaleString('sv', {timeZone: 'Europe/Berlin'})
  const task = listOf('tasks').find(({title}) => title === 'Купить овсяное молоко')
  equal(hourOf(task?.scheduledAt), `${tomorrow()} 10:00:00`)
  const event = listOf('events').find(({title}) => title === 'Созвон с Анной')
  equal(hourOf(event?.start), `${tomorrow()} 15:30:00`)
})

test('without microphone access an error is shown, and typing still works', async () => {
  const refuse = (isRefused: boolean) =>
    page.evaluate(
      refused =>
        void ((globalThis as unknown as {microphones: Microphones}).microphones.isRefused =
          refused),
      isRefused,
    )
  await refuse(true)
  await openCapture()
  await press('Создать голосом')
  await see('Нет доступа к микрофону')
  await refuse(false)
  await press('OK')
  await dialog().getByRole('button', {name: 'Задача', exact: true}).waitFor()
  await closeCapture()
})

test('a lost connection keeps the drafts and closes the microphone', async () => {
  world.service.control!.setSpeechScript({
    answers: [[{name: 'createTask', arguments: {title: 'Полить цветы'}}]],
  })
  await openCapture()
  await press('Создать голосом')
  await see('Полить цветы')
  world.speech.endSessions()
  await see('Голосовой Smart Capture не сработал')
  await see('Полить цветы')
  await waitForClosedMicrophones()
  await page.keyboard.press('Escape')
  await press('Вернуться')
  await see('Полить цветы')
  await page.keyboard.press('Escape')
  await press('Не сохранять')
  await dialog().waitFor({state: 'detached'})
})

test('closing the sheet while connecting closes the microphone', async () => {
  world.service.control!.intercept({path: '/audio/realtime-token', delayMs: 2000})
  const {length} = await getMicrophoneStates()
  await openCapture()
  await press('Создать голосом')
  await until(async () => (await getMicrophoneStates()).length > length)
  await closeCapture()
  await waitForClosedMicrophones()
})

test('a question for the assistant is dictated until another tab is opened', async () => {
  world.service.control!.setSpeechScript({
    answers: [[{name: 'setAssistantPrompt', arguments: {text: 'Что у меня завтра?'}}]],
  })
  const openTab = (name: string) => page.getByRole('tab', {name, exact: true}).click()
  await openTab('ИИ')
  await page.getByRole('button', {name: 'Открыть чат с ассистентом'}).click()
  const button = page.getByRole('button', {name: 'Голосовой ввод'})
  await button.click()
  await until(async () => (await getMicrophoneStates()).includes('live'))
  await button.and(page.locator('[aria-busy=false]')).waitFor()
  // Long enough for a whole phrase, wherever the looped audio has started.
  await page.waitForTimeout(2500)
  await openTab('Задачи')
  await seeInField('Что у меня завтра?')
  await waitForClosedMicrophones()
})

test('a form is filled by voice, saved with the last words, and keeps them after a lost connection', async () => {
  /**
   * Five seconds always contain a whole phrase and the pause after it, wherever the looped audio
   * has started.
   */
  const speak = async (title: string, seconds = 3) => {
    world.service.control!.setSpeechScript({
      transcripts: [title],
      answers: [[{name: 'setTaskFields', arguments: {title, priority: 'high'}}]],
    })
    await press('Голосовой ввод')
    await page.waitForTimeout(seconds * 1000)
  }
  await openCapture()
  await press('Задача')
  await speak('Позвонить врачу')
  await press('Голосовой ввод')
  await seeInField('Позвонить врачу')
  await speak('Позвонить зубному врачу', 5)
  world.speech.endSessions()
  await seeInField('Позвонить зубному врачу')
  await press('OK')
  await speak('Позвонить глазному врачу')
  await press('Создать')
  await page.getByLabel('Название задачи').waitFor({state: 'detached'})
  await waitForClosedMicrophones()
  await world.settled()
  equal(listOf('tasks').filter(({title}) => title === 'Позвонить глазному врачу').length, 1)
})
