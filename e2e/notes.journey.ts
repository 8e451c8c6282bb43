/*
 * Drives the notes screen in a real browser and compares what it shows with what the service has
 * stored. The tests share one world and one page and must run in the written order: the first
 * creates the note 'Лодка', later ones extend it, rename it to 'Лодка и причал', overwrite it, pin
 * it and delete it. Actions go through the page, while `stored` reads the service directly.
 * Because saving happens in the background, such reads are mostly wrapped in `until`.
 */
import {deepEqual, equal, ok} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, until, type World} from './world'

let world: World
/**
 * Replaced after each `world.restart()`. The helpers below read it when called, so they follow the
 * new page.
 */
let page: Page
before(async () => {
  world = await startWorld({hasMicrophone: true})
  page = await world.open('/notes')
  await signIn(page)
  await goToNotes()
})
after(() => closeAndAssertClean(world))

const goToNotes = () => page.getByRole('tab', {name: 'Заметки', exact: true}).click()
const press = (name: string | RegExp) => page.getByRole('button', {name}).click()
/**
 * Playwright matches a string name as a substring, so `note('Лодка')` would also find 'Лодка и
 * причал'.
 */
const note = (title: string) => page.getByRole('button', {name: `Открыть заметку: ${title}`})
/**
 * The editor is inside an iframe, which locators of the outer page don't reach.
 */
const text = () => page.frameLocator('iframe').locator('.ProseMirror')
const titleField = () => page.getByRole('dialog').getByLabel('Без названия')

const inCloud = () =>
  world.service.control!.requestAs({account: demoAccount.email, method: 'GET', path: '/notes'})
    .body as {id: string; title: string; text: string; pinned: boolean; workspaceId: string}[]
/**
 * Needs the exact title and returns undefined if there is no such note, hence the `?.` in the
 * callers.
 */
const stored = (title: string) => inCloud().find(one => one.title === title)

/**
 * Expects the list to be visible with no dialog over it. It leaves the 'Встречи' tab selected, so
 * tests that look for other notes afterwards switch to 'Все' first.
 */
async function openNewNote() {
  await page.getByRole('tab', {name: /^Встречи/}).click()
  await press('Новая заметка')
  await text().waitFor()
}

/**
 * Fits notes that close without a question. If the app asks about a draft, the dialog stays and
 * the wait fails.
 */
async function close() {
  await press('Назад')
  await page.getByRole('dialog').waitFor({state: 'detached'})
}

test('a new note is created with a title and a list', async () => {
  await openNewNote()
  await titleField().fill('Лодка')
  await titleField().press('Enter')
  // Enter moves the focus from the title into the editor's frame. Typing before that has happened
  // would put the first letters into the title.
  await page.frameLocator('iframe').locator('.ProseMirror-focused').waitFor()
  await page.keyboard.type('Что проверить весной')
  await page.keyboard.press('Enter')
  // The typed hyphen and space start a list, and Enter continues it. That is why 'Якорь', typed
  // without a hyphen, is expected as a list item below.
  await page.keyboard.type('- Паруса')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Якорь')
  await press('Создать заметку')
  await page.getByRole('tab', {name: /^Все/}).click()
  await note('Лодка').click()
  await text().getByRole('listitem').filter({hasText: 'Якорь'}).waitFor()
  await close()
  await until(() => stored('Лодка')?.text.includes('Якорь'))
})

test("closing a note with the browser's back button keeps the last typed words", async () => {
  const title = 'Мысли после выходных'
  await page.getByTestId('tab-grid').getByRole('tab', {name: 'Сегодня'}).click()
  await goToNotes()
  await note(title).click()
  await text().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' И всё')
  // The page is left 150 ms after the last key and without the app's own button, so the last words
  // have to be saved as part of leaving.
  await page.waitForTimeout(150)
  await page.goBack()
  await until(() => stored(title)?.text.endsWith(' И всё'))
  // Loads the list again, so that the next test doesn't depend on where going back has led.
  await page.goto(`${world.appOrigin}/notes`)
})

test('an untouched draft closes at once, an edited one asks first', async () => {
  await openNewNote()
  // Passes only if no question appears, because `close` waits for the dialog to vanish.
  await close()
  await openNewNote()
  await text().click()
  await page.keyboard.type('Может быть')
  await press('Назад')
  await press('Продолжить')
  // The editor must regain the focus without a click, with the cursor where it was: ', да' has to
  // land after 'Может быть'.
  await page.frameLocator('iframe').locator('.ProseMirror-focused').waitFor()
  await page.keyboard.type(', да')
  equal(await text().innerText(), 'Может быть, да')
  await press('Назад')
  await press('Удалить черновик')
  await page.getByRole('dialog').waitFor({state: 'detached'})
})

test('text pasted from other programs keeps its lines, and copying returns them', async () => {
  await openNewNote()
  // Sends a synthetic paste event with one format, which needs neither the system clipboard nor
  // permission to use it. The arguments travel as one array because `evaluate` passes a single
  // value into the page.
  const paste = (type: string, data: string) =>
    text().evaluate(
      (note, [format, content]) => {
        const clipboardData = new DataTransfer()
        clipboardData.setData(format!, content!)
        note.dispatchEvent(new ClipboardEvent('paste', {clipboardData, cancelable: true}))
      },
      [type, data],
    )
  await text().click()
  // Covers Windows line ends, an empty line, leading spaces and a final line break. Copying must
  // return plain `\n`, keep the empty line and the two spaces, and add no empty line between
  // 'насос' and 'Палуба'.
  await paste('text/plain', 'Трюм\r\n\r\n  насос\n')
  await paste(
    'text/html',
    '<div>Палуба</div><div><br></div><img src="file:///C:/1.png"><ul><li>швабра</li><li>ведро</li></ul>',
  )
  const copied = await text().evaluate(note => {
    const clipboardData = new DataTransfer()
    getSelection()!.selectAllChildren(note)
    // The browser reports a changed selection later, not at once. Sending the event by hand lets
    // the editor know the selection before the copy event that follows immediately.
    document.dispatchEvent(new Event('selectionchange'))
    note.dispatchEvent(new ClipboardEvent('copy', {clipboardData, cancelable: true}))
    return clipboardData.getData('text/plain')
  })
  equal(copied, 'Трюм\n\n  насос\nПалуба\n\nшвабра\nведро')
  // The pasted image points to a file on another computer and must be dropped.
  equal(await text().locator('img').count(), 0)
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  // The two items hold the checkbox in different places, directly in the item and inside a label,
  // and differ in their state. Both must become checkboxes that keep it.
  await paste(
    'text/html',
    '<ul><li><input type="checkbox" checked> парус</li><li><label><input type="checkbox"> якорь</label></li></ul>',
  )
  const boxes = text().getByRole('checkbox')
  deepEqual(await boxes.evaluateAll(all => all.map(box => (box as HTMLInputElement).checked)), [
    true,
    false,
  ])
  // Deleting the draft matters for the next test, since an unfinished draft comes back when a new
  // note is opened.
  await press('Назад')
  await press('Удалить черновик')
  await page.getByRole('dialog').waitFor({state: 'detached'})
})

test('when the app is killed while typing, the note and the draft are restored', async () => {
  await page.getByRole('tab', {name: /^Все/}).click()
  await note('Лодка').click()
  await text().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' и цепь к не')
  // The text stops in the middle of a word and nothing is closed, so after 400 ms it must already
  // be stored well enough to outlive the restart.
  await page.waitForTimeout(400)
  await world.restart()
  page = await world.open('/notes')
  await until(() => stored('Лодка')?.text.endsWith('Якорь и цепь к не'))

  await openNewNote()
  await text().click()
  await page.keyboard.type('Ещё не готовая мы')
  await page.waitForTimeout(400)
  await world.restart()
  page = await world.open('/notes')
  await openNewNote()
  equal(await text().innerText(), 'Ещё не готовая мы')
  // Creating the note must also use up the draft: the next new note has to be empty.
  await press('Создать заметку')
  await page.getByRole('dialog').waitFor({state: 'detached'})
  await openNewNote()
  equal((await text().innerText()).trim(), '')
  await close()
})

test('when the app is killed while recording, the audio is in the reopened note', async () => {
  await page.getByRole('tab', {name: /^Все/}).click()
  await note('Лодка').click()
  await press('Аудиозапись')
  await press('Разрешить и начать запись')
  // A slow browser may skip a second.
  await page.getByText(/^0:(0[3-9]|[1-5]\d)$/).waitFor()
  await world.restart()
  page = await world.open('/notes')
  // The counter showed at least 0:03 before the restart, but a restored length from 0:01 is
  // accepted, so the last moments may be lost. '0:00 / 0:02' matches, '0:00 / 0:00' doesn't.
  const sound = () => text().getByText(/^0:00 \/ 0:(0[1-9]|[1-5]\d)$/)
  await note('Лодка').click()
  await sound().waitFor()
  await close()
  // Opened a second time to prove that the audio stays in the note after it has been closed.
  await note('Лодка').click()
  await sound().waitFor()
  await close()
})

test('a title edited offline is sent later', async () => {
  await page.getByRole('tab', {name: /^Все/}).click()
  await world.setOffline(true)
  await note('Лодка').click()
  await titleField().click()
  await titleField().press('End')
  // Typed key by key, to detect a field that loses the focus.
  await page.keyboard.type(' и причал')
  await close()
  await note('Лодка и причал').waitFor()
  // The list already shows the new title while the service doesn't know it, which proves that the
  // change is waiting on the device.
  equal(stored('Лодка и причал'), undefined)
  await world.setOffline(false)
  await until(() => stored('Лодка и причал'))
})

test('an open note can still be edited after switching to another browser tab and back', async () => {
  await note('Лодка и причал').click()
  await text().click()
  // A page of the same browser context shares the storage and the sign-in with the first one.
  const tab = await page.context().newPage()
  await tab.goto(`${world.appOrigin}/notes`)
  // From now on the other tab stores the account's data.
  await tab.getByRole('heading', {name: 'Заметки', exact: true}).click()
  await tab.getByRole('button', {name: 'Открыть заметку: Лодка и причал'}).waitFor()
  await page.bringToFront()
  // There is no new click into the text: the editor must still have the focus after the return.
  await page.keyboard.press('Control+End')
  await page.keyboard.type(', канат')
  await until(() => stored('Лодка и причал')?.text.endsWith(', канат'))
  await tab.close()
  await close()
})

test('remote changes appear in the open note', async () => {
  const {id} = stored('Лодка и причал')!
  await note('Лодка и причал').click()
  await text().getByText('Якорь').waitFor()
  const content = {
    type: 'doc',
    content: [{type: 'paragraph', content: [{type: 'text', text: 'Написано на планшете'}]}],
  }
  // Writes as the same account but past the page, like another device. The stored fields are
  // spread first, so that the title and workspace survive while `text` and `content` are replaced
  // together. The open note must then change without a reload.
  world.service.control!.requestAs({
    account: demoAccount.email,
    method: 'PUT',
    path: `/notes/${id}`,
    body: {...stored('Лодка и причал'), id, text: 'Написано на планшете', content},
  })
  await text().getByText('Написано на планшете').waitFor()
  await close()
})

test('notes are found, pinned, moved and deleted', async () => {
  await press('Открыть поиск заметок')
  await page.getByTestId('notes-search-input').fill('на планшете')
  await page.getByRole('heading', {name: 'Сегодня: 1'}).waitFor()
  await press('Очистить поиск')

  await note('Лодка и причал').click()
  await press('Закрепить')
  await close()
  // The count of 3 includes the note that was just pinned.
  await page.getByRole('tab', {name: 'Закреплённые: 3'}).click()
  await note('Лодка и причал').focus()
  await page.keyboard.press('Tab')
  // `press` fails if several buttons match, so exactly one button named 'Проект' may exist at this
  // point.
  await press(/^Проект$/)
  await page.getByRole('dialog').getByRole('button', {name: 'Первый полумарафон'}).click()
  await page.getByRole('button', {name: 'Выбрать проект заметки: Первый полумарафон'}).waitFor()
  await until(() => stored('Лодка и причал')?.pinned)

  await note('Лодка и причал').click()
  await page.getByRole('dialog').getByRole('button', {name: 'Удалить', exact: true}).click()
  await note('Лодка и причал').waitFor({state: 'detached'})
  await press('Вернуть')
  await note('Лодка и причал').waitFor()
})

test('a link to a note opens it each time', async () => {
  const {id} = stored('Лодка и причал')!
  for (let time = 0; time < 2; time += 1) {
    // `pushState` alone fires no event, so `popstate` is sent by hand to make the running app read
    // the address without a reload.
    await page.evaluate(path => {
      history.pushState(null, '', path)
      dispatchEvent(new PopStateEvent('popstate'))
    }, `/notes?openNoteId=${id}`)
    await text().waitFor()
    await close()
    // The parameter must be gone after closing, so that the same link counts as a new request in
    // the second round.
    ok(!page.url().includes('openNoteId'))
  }
  deepEqual(world.errors, [])
})
