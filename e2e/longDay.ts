/** A whole day in the app of a new user, tested in each language. */
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import type {Words} from './longDayWords'
import {
  submitEmailForm,
  closeAndAssertClean,
  openEmailForm,
  signIn,
  signUp,
  startWorld,
  type World,
  type WorldOptions,
} from './world'

/**
 * Registers one day's tests for a language. They build on each other: the cake task spoken in the
 * second test is later given to an agent, deleted, restored and finally completed on a tablet, so
 * none can run alone. `page` is shared and replaced when the app is reopened. The texts come from
 * `words`, which must match the app's labels exactly where `exact` is set.
 */
export function testLongDay(words: Words, options: WorldOptions = {}) {
  const olga = {email: 'olga@example.com', password: 'long-day-2026', name: words.she}
  const anna = {email: 'anna@example.com', password: 'long-day-2026', name: words.friend}

  let world: World
  let page: Page
  before(async () => {
    // The caller's options come last and so override the language and microphone set here.
    world = await startWorld({locale: words.locale, hasMicrophone: true, ...options})
    // The friend gets an account in advance, because she only signs in later. The main user
    // registers through the form.
    signUp(world, anna, words.locale)
    page = await world.open('/')
  })
  after(() => closeAndAssertClean(world))

  const control = () => world.service.control!
  // Asks the service as the main user. The type of the answer is the caller's claim and isn't
  // checked.
  const ask = <Body>(path: string) =>
    control().requestAs({account: olga.email, method: 'GET', path}).body as Body

  /** Excludes tabs behind the open one: they stay mounted but are inert. */
  const seen = (on: Page) => on.locator(':not([inert] *)')
  const press = async (name: string | RegExp, on = page) => {
    const button = on.getByRole('button', {name, exact: true}).and(seen(on)).last()
    // A tab that is being left may still contain the same button, so look for it again. The trial presses
    // nothing, because a press that times out may still have reached the button.
    await button.click({trial: true, timeout: 5000}).catch(() => {})
    await button.click()
  }
  const see = (text: string | RegExp, on = page) =>
    on.getByText(text).and(seen(on)).first().waitFor()
  const openTab = (name: string, on = page) =>
    on.getByTestId('tab-grid').getByRole('tab', {name, exact: true}).click()
  // Sheets can lie on top of each other, and the last one in the document is taken as the topmost.
  const dialog = (on = page) => on.getByRole('dialog').last()
  const backToScreen = () => page.getByRole('dialog').waitFor({state: 'detached'})

  test('she registers and answers the onboarding questions', async () => {
    await openEmailForm(page)
    await press(words.register)
    await page.getByLabel(words.name, {exact: true}).fill(olga.name)
    await submitEmailForm(page, olga)
    await see(words.checkEmail)
    const mail = world.mails().find(({to}) => to === olga.email)
    await page.goto(mail!.link!)
    await press(words.enableAi)
    await see(words.step(2))
    await press(words.notNow)
    // This device has no biometrics, so step 3 is skipped.
    await see(words.step(4))
    await press(words.notNow)
    await press(words.explore)
  })

  test('spoken items are listed today and included in the day plan', async () => {
    // Gives a date like `2026-03-09` in Berlin time. The runner's own time zone could give another
    // day around midnight.
    const today = new Date().toLocaleDateString('sv', {timeZone: 'Europe/Berlin'})
    // A task without a time is stored at midnight with `scheduledHasTime` false, so the midnight
    // isn't meant as an hour.
    const cake = {title: words.cake, scheduledAt: `${today}T00:00:00.000`, scheduledHasTime: false}
    const call = {title: words.call, date: today, start: '15:30', type: 'call'}
    // The script has to be set before recording starts, as it determines which task and event are
    // recognized.
    control().setSpeechScript({
      answers: [
        [
          {name: 'createTask', arguments: cake},
          {name: 'createEvent', arguments: call},
        ],
      ],
    })
    await page.getByTestId('smart-capture-fab').click()
    await press(words.createByVoice)
    await press(words.allowRecording)
    await see(words.call)
    await press(words.createDetected)
    await backToScreen()

    await press(words.aiAssistant)
    await press(new RegExp(`^${words.dayPlan}`))
    await press(words.buildPlan)
    await press(words.applyPlan)
    await backToScreen()
    await see(words.dayPlan)
  })

  test('an event is moved by an hour', async () => {
    await openTab(words.calendar)
    await press(new RegExp(`^${words.call}`))
    await dialog().getByRole('button', {name: /:30/}).click()
    // The first slider sets the hour, so one step up turns 15:30 into 16:30.
    await dialog().getByRole('slider').first().press('ArrowUp')
    await press(words.done)
    await press(words.save)
    await backToScreen()
    // Languages with a 12-hour clock show 04:30 instead of 16:30.
    await page.getByRole('button', {name: new RegExp(`^${words.call}, (16|04):30`)}).waitFor()
  })

  test('a friend is invited to a note, and both edit it', async () => {
    const text = (on: Page) => on.frameLocator('iframe').locator('.ProseMirror')
    await page.getByTestId('smart-capture-fab').click()
    await press(words.note)
    await page.getByRole('textbox', {name: words.untitled}).fill(words.party)
    await text(page).click()
    await page.keyboard.type(words.balloons)
    await press(words.createNote)
    await backToScreen()

    await openTab(words.notes)
    await press(`${words.openNote}: ${words.party}`)
    await press(words.shareNote)
    await press(words.createLink)
    const link = await dialog()
      .getByText(/\/invite\//)
      .innerText()
    await page.keyboard.press('Escape')

    // The friend opens the invitation signed out. After signing in she must come back to it,
    // because the next step accepts it.
    const friend = await world.openElsewhere(new URL(link).pathname)
    await press(words.signInOrRegister, friend)
    await openEmailForm(friend)
    await submitEmailForm(friend, anna)
    await press(words.acceptInvitation, friend)
    await press(`${words.openNote}: ${words.party}`, friend)

    async function write(on: Page, more: string) {
      // Typing starts only once the editor is marked as collaborating. Text entered before that
      // might not reach the other device.
      await text(on).and(on.frameLocator('iframe').locator('.tandeo-collaborating')).waitFor()
      // Clicking the known text puts the cursor in its line, and End moves it behind what the
      // other person has added.
      await text(on).getByText(words.balloons).click()
      await on.keyboard.press('End')
      await on.keyboard.type(more)
    }
    await write(friend, words.candles)
    await text(page)
      .getByText(words.balloons + words.candles)
      .waitFor()
    // She writes only after the friend's text has arrived, so the combined order is fixed:
    // balloons, candles, sixty.
    await write(page, words.sixty)
    await text(friend)
      .getByText(words.balloons + words.candles + words.sixty)
      .waitFor()
    await friend.context().close()
    await press(words.back)
    await backToScreen()
  })

  test('a call is recorded and becomes a note', async () => {
    await page.getByTestId('smart-capture-fab').click()
    await press(new RegExp(`^${words.recordMeeting}`))
    // Waits until at least two seconds have been recorded, so that the recording isn't empty.
    await see(/00:0[2-9]/)
    await press(words.finishRecording)
    // The first press asks for confirmation, and the button of the same name in the dialog gives
    // it.
    await dialog().getByRole('button', {name: words.finishRecording}).click()
    await press(words.saveAudio)
    await press(words.openNote)
    await page.getByRole('textbox', {name: words.untitled}).waitFor()
    await press(words.back)
    await backToScreen()
  })

  test('a project is created from a sentence', async () => {
    await openTab(words.projects)
    // Matches the end of the label, so it fits both the button that opens the sheet and those
    // inside it, even if something precedes the words.
    const create = new RegExp(`${words.createProject}$`)
    await press(create)
    await page.getByLabel(words.whatToCreate).fill(words.project)
    await dialog().getByRole('button', {name: create}).click()
    await page.getByRole('radio').first().click()
    await press(words.continue)
    await dialog().getByRole('button', {name: create}).click()
    await backToScreen()
    await press(new RegExp(`^${words.project}`))
  })

  test('an agent asks a question while the app is closed, and is answered from the notification', async () => {
    await openTab(words.tasks)
    await press(words.agents)
    await press(words.createAgent)
    await page.getByLabel(words.agentName, {exact: true}).fill(words.cook)
    await page.getByLabel(words.agentWork).fill(words.menu)
    await press(words.createAgent)
    // Wait until the agents sheet has opened again, because Escape must close it.
    await page.getByRole('button', {name: new RegExp(`${words.cook}$`)}).click({trial: true})
    await page.keyboard.press('Escape')
    await backToScreen()
    await openTab(words.today)
    await press(words.assign)
    await press(`${words.assignAgent} ${words.cook}`)
    // The assignment must have reached the service before the app is left, since the run's id is
    // read from there.
    await world.settled()

    // Leaves the app, so that the question arises while it is closed and can be noticed only
    // through the notification.
    await page.goto('about:blank')
    const cake = ask<{title: string; agentRunId: string}[]>('/tasks').find(
      ({title}) => title === words.cake,
    )
    control().setTaskRun({account: olga.email, runId: cake!.agentRunId, status: 'NEEDS_INPUT'})
    page = await world.open('/')
    // The label must contain a 1 after the word, which shows that the question was counted as
    // unread.
    await press(new RegExp(`^${words.notifications}.*1`))
    await page.getByText(words.agentAsks).click()
    await dialog().getByText(words.agentAsks).click()
    await page.getByRole('radio').first().click()
    await press(words.sendAnswer)
    await backToScreen()
  })

  test('a deleted task is restored from the trash', async () => {
    await openTab(words.tasks)
    await press(new RegExp(`${words.cake}$`))
    await dialog().getByRole('button', {name: words.delete}).click()
    await backToScreen()
    await press(words.openActivity)
    await page.getByRole('tab', {name: words.showTrash}).click()
    // The task appears in the trash after the undo period.
    await press(new RegExp(`^${words.task}: ${words.cake}`))
    await press(words.restore)
    // The deleted task was the only item, so restoring it must leave the trash empty.
    await see(words.trashIsEmpty)
    await press(words.goBack)
    await see(words.cake)
  })

  test('after an hour offline, both devices show the same tasks', async () => {
    const tablet = await world.openElsewhere('/')
    await signIn(tablet, olga)
    // A new device asks its own onboarding steps, which have to be dismissed before the tabs can
    // be used.
    await see(words.step(2), tablet)
    await press(words.notNow, tablet)
    await see(words.step(4), tablet)
    await press(words.notNow, tablet)
    await openTab(words.tasks, tablet)

    await world.setOffline(true)
    await page.getByTestId('smart-capture-fab').click()
    await press(words.task)
    await dialog().getByLabel(words.taskTitle).fill(words.flowers)
    await dialog().getByRole('button', {name: words.create, exact: true}).click()
    await page.getByLabel(words.taskTitle).waitFor({state: 'detached'})
    await page.keyboard.press('Escape')
    await backToScreen()
    const cakeOn = (on: Page) => on.getByRole('checkbox', {name: new RegExp(words.cake)})
    // The tablet completes one task while the first device creates another, so there is a change
    // to exchange in both directions.
    await cakeOn(tablet).click()

    // The access token has expired meanwhile and must be renewed.
    control().intercept({method: 'PUT', path: '/tasks/*', status: 401})
    // The rejection is prepared before the connection returns, so that it meets the first update
    // of a task. The change must still get through after the renewal.
    await world.setOffline(false)
    await tablet.getByText(words.flowers).waitFor()
    await cakeOn(page).waitFor({state: 'detached'})
  })

  test('she signs out', async () => {
    await press(words.openSettings)
    await page.getByText(words.signOut, {exact: true}).click()
    // The confirmation may repeat the wording of the button behind it, so the last match is
    // pressed.
    await page.getByRole('button', {name: words.confirmSignOut, exact: true}).last().click()
    await page.waitForURL('**/auth')
    await page.getByRole('switch').waitFor()
  })
}
