/*
 * Lets two browsers edit one shared note and checks that both end up with the same text. Anna owns
 * the note; her friend joins by invitation in the first test, and the later tests continue with
 * the same pages and the text left by the ones before. Simultaneous typing, undo, splits and lost
 * connections come first, then reduced or removed access, where unsent edits must survive as a
 * copy. Changes of role and failures are made through the service's controls, and the text is read
 * from the editor inside its iframe.
 */
import {deepEqual, ok} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import {isDeepStrictEqual} from 'node:util'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {
  submitEmailForm,
  closeAndAssertClean,
  openEmailForm,
  signIn,
  signUp,
  startWorld,
  until,
  type World,
} from './world'

const TITLE = 'Список для похода'
const olga = {email: 'olga@example.com', password: 'пароль-2026', name: 'Ольга'}
const noteId = crypto.randomUUID()
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

let world: World
let anna: Page
let friend: Page
before(async () => {
  world = await startWorld()
  signUp(world, olga)
  const paragraph = (text: string) => ({type: 'paragraph', content: [{type: 'text', text}]})
  const content = {type: 'doc', content: [paragraph('Палатка'), paragraph('Котелок')]}
  // `request` is declared further down, but the await above lets the module finish loading before
  // this line runs.
  request('PUT', `/notes/${noteId}`, {title: TITLE, content, updatedAt: null})
  anna = await world.open('/notes')
  await signIn(anna)
})
after(() => closeAndAssertClean(world))

const request = <Body = unknown>(method: string, path: string, body?: object) =>
  world.service.control!.requestAs({account: demoAccount.email, method, path, body}).body as Body

const press = (page: Page, name: string) => page.getByRole('button', {name, exact: true}).click()
const text = (page: Page) => page.frameLocator('iframe').locator('.ProseMirror')
/**
 * An editable field isn't enough: the editor must also be marked as collaborating. Typing before
 * this point could reach an editor that isn't connected yet.
 */
const writable = (page: Page) =>
  page.frameLocator('iframe').locator('.tandeo-collaborating[contenteditable="true"]').waitFor()

/** Returns the text of each line, without the labels of other users' cursors. */
const lines = (page: Page) =>
  text(page).evaluate(note => {
    // Works on a copy, because removing the cursor labels from the live editor would alter the
    // note's view itself.
    const copy = note.cloneNode(true) as HTMLElement
    for (const caret of copy.querySelectorAll('.collaboration-carets__caret')) caret.remove()
    // A block without text, such as an image, counts as an empty string.
    return [...copy.children].map(line => line.textContent)
  })

async function expectBothToShow(expected: string[]) {
  for (const page of [anna, friend]) {
    // If this fails, the comparison below shows the difference.
    await until(async () => isDeepStrictEqual(await lines(page), expected)).catch(() => {})
    // Reads the text again, so a timeout above ends in a readable difference between the two
    // lists.
    deepEqual(await lines(page), expected)
  }
}

/**
 * Presses Undo until this line is restored and returns the number of undo steps. Letters typed more than
 * half a second apart, as on a busy machine, are separate steps.
 */
async function undoUntil(page: Page, line: string): Promise<number> {
  let steps = 0
  for (let shown = await lines(page); !shown.includes(line); steps += 1) {
    // The press takes effect in the editor with some delay. The inner loop reads until the text
    // differs from this state; otherwise the same step could be counted, or Undo pressed, twice.
    const before = shown.join('\n')
    await press(page, 'Undo')
    while (shown.join('\n') === before) shown = await lines(page)
  }
  return steps
}

async function goToEndOf(page: Page, line: string) {
  // The click may land in the middle of the words, so End is needed to reach the end. A part of
  // the line is enough to find it.
  await text(page).getByText(line).click()
  await page.keyboard.press('End')
}

test('a signed-out friend accepts an invitation and signs in on the way', async () => {
  const {inviteUrl} = request<{inviteUrl: string}>(
    'POST',
    `/note-sharing/access/${noteId}/invites`,
    {role: 'editor'},
  )
  // Takes just the path of the invitation, so it opens at the address where this world serves the
  // app.
  friend = await world.openElsewhere(new URL(inviteUrl).pathname)
  await press(friend, 'Войти или зарегистрироваться')
  await openEmailForm(friend)
  await submitEmailForm(friend, olga)
  await press(friend, 'Принять приглашение')
})

test('two users open the note for the first time at once and edit it', async () => {
  await anna.getByRole('tab', {name: 'Заметки', exact: true}).click()
  const notes = [anna, friend].map(page =>
    page.getByRole('button', {name: `Открыть заметку: ${TITLE}`}),
  )
  // Both buttons must be visible before either is pressed, so that the two openings fall as close
  // together as possible.
  await Promise.all(notes.map(note => note.waitFor()))
  await Promise.all(notes.map(note => note.click()))
  await Promise.all([anna, friend].map(writable))
  await goToEndOf(anna, 'Палатка')
  await goToEndOf(friend, 'Котелок')
  await Promise.all([anna.keyboard.type(' на троих'), friend.keyboard.type(' и ложки')])
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки'])
})

test("undo reverts only the user's own latest edit while another user is typing", async () => {
  // Edits within half a second are merged into one undo step.
  await anna.waitForTimeout(600)
  await goToEndOf(anna, 'Палатка')
  await goToEndOf(friend, 'Котелок')
  // Different delays make the letters of the two users interleave. Both stay below half a second,
  // so each user's letters can still be merged into larger undo steps.
  await Promise.all([
    anna.keyboard.type(' с тентом и крышкой', {delay: 120}),
    friend.keyboard.type(' и большой нож', {delay: 150}),
  ])
  await expectBothToShow(['Палатка на троих с тентом и крышкой', 'Котелок и ложки и большой нож'])
  // Even at the end of a line, the cursor's label must fit on a phone screen.
  const name = await text(friend).getByText('Анна Соколова').boundingBox()
  // The box is null if the label isn't visible, which fails the check as well. Its right edge must
  // lie within 390 pixels.
  ok(name && name.x + name.width <= 390)
  const steps = await undoUntil(anna, 'Палатка на троих')
  // The phrase has 19 characters. Undoing it letter by letter would take 19 steps and fail, while
  // a few splits on a slow machine are allowed.
  ok(steps < 12, `undo must revert several letters at once, but took ${steps} steps`)
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки и большой нож'])
  await undoUntil(friend, 'Котелок и ложки')
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки'])
})

test("inserting an image doesn't split the line that another user is editing", async () => {
  await goToEndOf(anna, 'Котелок')
  // Waits until the friend's page shows Anna's cursor, so that the image is inserted while her
  // position is known there.
  await text(friend).getByText('Анна Соколова').waitFor()
  await text(friend)
    .locator('p')
    .last()
    .click({position: {x: 30, y: 12}})
  await press(friend, 'Insert')
  // Not awaited yet: the chooser opens only after the second press, and the listener must already
  // exist then.
  const chooser = friend.waitForEvent('filechooser')
  await press(friend, 'Изображение')
  await (await chooser).setFiles({name: 'map.png', mimeType: 'image/png', buffer: picture})
  // The insertion adds two blocks without text below the line and leaves the line whole.
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки', '', ''])
  // Typed without clicking again, so Anna's cursor must still be at the end of her line after the
  // insertion.
  await anna.keyboard.type(', две')
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки, две', '', ''])
  // One Undo removes the friend's image but must keep the words that Anna typed after it.
  await press(friend, 'Undo')
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки, две'])
  await undoUntil(anna, 'Котелок и ложки')
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки'])
})

test('when another user splits the line, typing continues after the same words', async () => {
  const more = ' и вилки'
  await goToEndOf(friend, 'Котелок')
  await goToEndOf(anna, 'Котелок')
  await friend.keyboard.press('Home')
  // Seven steps from the start of the line put the friend's cursor between "Котелок" and " и
  // ложки".
  for (const _letter of 'Котелок') await friend.keyboard.press('ArrowRight')
  const typing = anna.keyboard.type(more, {delay: 100})
  // Anna needs about 800 ms for eight characters, so Enter after 300 ms splits the line while she
  // is still typing.
  await friend.waitForTimeout(300)
  await friend.keyboard.press('Enter')
  await typing
  // Anna's cursor moves with the words before it: her whole text ends up after " и ложки" on the
  // new line.
  await expectBothToShow(['Палатка на троих', 'Котелок', ` и ложки${more}`])
  // The friend's cursor is at the start of the new line, so Backspace joins the two lines again.
  await friend.keyboard.press('Backspace')
  await expectBothToShow(['Палатка на троих', `Котелок и ложки${more}`])
  for (const _letter of more) await anna.keyboard.press('Backspace')
  await expectBothToShow(['Палатка на троих', 'Котелок и ложки'])
})

test('edits that both users made offline are merged after reconnecting', async () => {
  await goToEndOf(anna, 'Палатка')
  await goToEndOf(friend, 'Котелок')
  const setOffline = (offline: boolean) =>
    Promise.all([anna, friend].map(page => page.context().setOffline(offline)))
  await setOffline(true)
  // Closes the connections that were opened before the pages went offline, so no edit can still
  // travel over them.
  world.service.control!.dropConnections()
  await Promise.all([anna.keyboard.type(', синяя'), friend.keyboard.type(', две')])
  await setOffline(false)
  await expectBothToShow(['Палатка на троих, синяя', 'Котелок и ложки, две'])
})

test('offline edits from two browser tabs are complete after both were closed', async () => {
  const device = friend.context()
  // The route handlers read this variable for each request, so changing it cuts or restores the
  // connection without registering them again.
  let isCutOff = false
  // A guest may only type while the access check succeeds.
  await device.route(`${world.serviceOrigin}/**`, route =>
    isCutOff && !route.request().url().includes('/note-sharing/access/')
      ? route.abort()
      : route.continue(),
  )
  await device.routeWebSocket(`${world.serviceOrigin.replace('http', 'ws')}/**`, socket =>
    isCutOff ? void socket.close() : void socket.connectToServer(),
  )
  const second = await device.newPage()
  // The friend's page is loaded again too, so that its new socket passes through the route above.
  for (const page of [friend, second]) {
    await page.goto(`${world.appOrigin}/notes?openNoteId=${noteId}`)
    await writable(page)
  }
  // Set before the connections are dropped; otherwise the tabs could reconnect in between.
  isCutOff = true
  world.service.control!.dropConnections({account: olga.email})
  await second.getByText('Нет связи. Ждём подключения.').waitFor()
  await goToEndOf(second, 'Палатка')
  await second.keyboard.type(', новая')
  // Closes the tab as a user would, with its `beforeunload` handlers run.
  await second.close({runBeforeUnload: true})
  await friend.bringToFront()
  await goToEndOf(friend, 'Котелок')
  await friend.keyboard.type(', одна')
  // The service is still cut off, so the words from both tabs can only come from what the device
  // has stored.
  await friend.reload()
  await press(friend, `Открыть заметку: ${TITLE}`)
  await text(friend).getByText('Палатка на троих, синяя, новая').waitFor()
  await text(friend).getByText('Котелок и ложки, две, одна').waitFor()
  isCutOff = false
  await friend.reload()
  await press(friend, `Открыть заметку: ${TITLE}`)
  await writable(friend)
  // Anna's page shows the offline edits as well, which proves that they reached the service and
  // not just the friend's screen.
  await expectBothToShow(['Палатка на троих, синяя, новая', 'Котелок и ложки, две, одна'])
})

test('after a short interruption, typing continues at the same cursor position', async () => {
  const control = world.service.control!
  await goToEndOf(friend, 'Котелок')
  // The access check now fails, and dropping the connections makes the friend's page run into that
  // failure. Up to 100 failures are prepared, so that retries don't succeed too early.
  control.intercept({path: `/note-sharing/access/${noteId}`, status: 503, times: 100})
  control.dropConnections()
  await friend.getByText(/Редактирование приостановлено/).waitFor()
  control.reset()
  // Dropped once more, so that the page connects again now that the failures are gone.
  control.dropConnections()
  await writable(friend)
  // No click comes before this. The text lands in the right place only if the cursor survived the
  // pause.
  await friend.keyboard.type(' или три')
  await expectBothToShow(['Палатка на троих, синяя, новая', 'Котелок и ложки, две, одна или три'])
})

test("a viewer can't edit, and a removed user has no access", async () => {
  const access = `/note-sharing/access/${noteId}`
  const {collaborators} = request<{collaborators: {userId: string; email: string}[]}>('GET', access)
  const {userId} = collaborators.find(({email}) => email === olga.email)!
  request('PATCH', `${access}/collaborators/${userId}`, {role: 'viewer'})
  await friend.getByText('Только просмотр').waitFor()
  // Both conditions must hold for the same element, so another read-only element in the iframe
  // can't satisfy the check.
  await text(friend)
    .and(friend.frameLocator('iframe').locator('[contenteditable="false"]'))
    .waitFor()
  request('DELETE', `${access}/collaborators/${userId}`)
  await friend.getByText('Сервер отказал в доступе к этой заметке.').waitFor()
})

/** Invites the friend again and opens the note for editing. Returns a function that removes their access. */
async function readmitFriend() {
  const access = `/note-sharing/access/${noteId}`
  const {inviteUrl} = request<{inviteUrl: string}>('POST', `${access}/invites`, {role: 'editor'})
  await friend.goto(world.appOrigin + new URL(inviteUrl).pathname)
  await press(friend, 'Принять приглашение')
  await press(friend, `Открыть заметку: ${TITLE}`)
  await writable(friend)
  const {collaborators} = request<{collaborators: {userId: string; email: string}[]}>('GET', access)
  const {userId} = collaborators.find(({email}) => email === olga.email)!
  // Returned as a function, so that each test decides at which moment the access is lost.
  return () => request('DELETE', `${access}/collaborators/${userId}`)
}
const COPY = `Открыть заметку: ${TITLE} · Локальная копия ваших изменений`

test('offline edits of a note that is no longer accessible are saved as a copy', async () => {
  // The note is still open from the previous test, with the message about the refused access.
  await press(friend, 'Назад')
  const removeAccess = await readmitFriend()
  await friend.context().setOffline(true)
  world.service.control!.dropConnections({account: olga.email})
  await friend.getByText('Нет связи. Ждём подключения.').waitFor()
  await goToEndOf(friend, 'Котелок')
  await friend.keyboard.type(', фонарь')
  // Access is removed while the friend is offline. Their page learns of it on reconnecting, when
  // the edit is already waiting to be sent.
  removeAccess()
  await friend.context().setOffline(false)
  await friend.getByText('Сервер отказал в доступе к этой заметке.').waitFor()
  // Close immediately, before the copy is visible.
  await press(friend, 'Назад')
  await press(friend, COPY)
  await text(friend).getByText('фонарь').waitFor()
  await press(friend, 'Назад')
})

test('refused edits are saved as a copy even if the app is reloaded before it knows that access was lost', async () => {
  const removeAccess = await readmitFriend()
  // The updates are refused although the friend still has access, so the page sees a failed sync
  // rather than a loss of access.
  const refusal = {event: 'note:update', times: 100, reply: {error: 404}}
  world.service.control!.interceptEmits(refusal)
  await goToEndOf(friend, 'Котелок')
  // Inserts the text in one piece instead of letter by letter.
  await friend.keyboard.insertText(', спички')
  await friend.getByText(/^Синхронизация не удалась/).waitFor()
  removeAccess()
  // Access has just been removed and the page reloads at once. The unsent edit must therefore be
  // recovered from the device at the next start.
  await friend.reload()
  world.service.control!.reset()
  // Looks among the friend's own notes in the service. The shared note is no longer accessible to
  // them, so a match must be the saved copy.
  await until(() => {
    const {body} = world.service.control!.requestAs({
      account: olga.email,
      method: 'GET',
      path: '/notes',
    })
    return (body as {text: string}[]).some(note => note.text.includes('спички'))
  })
})

test('the last words typed before the user became a viewer are kept as a copy', async () => {
  await readmitFriend()
  const me = {account: olga.email, method: 'GET', path: '/users/me'}
  const {id} = world.service.control!.requestAs(me).body as {id: string}
  await goToEndOf(friend, 'Котелок')
  await friend.keyboard.insertText(', соль')
  // Sent directly after the typing, without waiting for the edit to be saved, so that the change
  // of role can overtake it.
  request('PATCH', `/note-sharing/access/${noteId}/collaborators/${id}`, {role: 'viewer'})
  await friend.getByRole('button', {name: 'Скопировать мои изменения'}).waitFor()
})

test("a viewer of a project can't edit even their own notes in it", async () => {
  // Unlike `request`, this takes the account, because here Olga owns the project and Anna is the
  // invited member.
  const ask = <Body>(account: string, method: string, path: string, body?: object) =>
    world.service.control!.requestAs({account, method, path, body}).body as Body
  const {id: workspaceId} = ask<{id: string}>(olga.email, 'POST', '/workspaces', {name: 'Клуб'})
  const access = `/workspace-sharing/access/${workspaceId}`
  const {inviteUrl} = ask<{inviteUrl: string}>(olga.email, 'POST', `${access}/invites`, {
    role: 'editor',
  })
  // The last segment of the invitation's path identifies it; Anna accepts directly through the
  // service.
  request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  const own = crypto.randomUUID()
  // Anna creates the note herself, so a refusal later can only result from her role in the
  // project.
  request('PUT', `/notes/${own}`, {title: 'Устав', text: 'Один', workspaceId, updatedAt: null})
  const {id: userId} = request<{id: string}>('GET', '/users/me')
  await anna.goto(`${world.appOrigin}/notes?openNoteId=${own}`)
  // The editor must be writable at first, so that the later read-only state is shown to come from
  // the change of role.
  await anna.frameLocator('iframe').locator('.ProseMirror[contenteditable="true"]').waitFor()
  ask(olga.email, 'PATCH', `${access}/members/${userId}`, {role: 'viewer'})
  await anna.getByText('Только просмотр').waitFor()
  await anna.frameLocator('iframe').locator('.ProseMirror[contenteditable="false"]').waitFor()
})
