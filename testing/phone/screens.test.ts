import {testOnPhone, type Phone, signIn} from './phone'

/** Presses each control, checks that its view opens, and closes it with Back. */
async function openAndClose(
  phone: Phone,
  views: readonly (readonly [control: RegExp, content: RegExp])[],
) {
  for (const [control, content] of views) {
    await phone.press(control)
    await phone.findButton(content)
    await phone.back()
    await phone.waitUntilGone(content)
  }
}

testOnPhone('every tab, note, project and settings panel opens and closes', async phone => {
  await signIn(phone)
  await openAndClose(phone, [
    [/^Choose task date/, /^Close date/],
    [/^Choose .*House/, /^Close workspace picker/],
    [/^Notifications/, /^No notifications/],
    [/^AI assistant/, /^Close/],
    [/^Upcoming$/, /^\w+day.*: \d+$/],
  ])
  const tabs = {
    Tasks: 'Open task: Buy paint',
    Calendar: 'Month',
    AI: 'Open project House',
    Projects: 'Create project',
    Notes: 'Open note: Colours',
  }
  for (const [tab, content] of Object.entries(tabs)) {
    await phone.press(tab)
    await phone.findButton(content)
  }

  await phone.press('Open note: Colours')
  await openAndClose(phone, [
    [/^Headings/, /^Heading 1/],
    [/^Insert/, /image/i],
  ])
  await phone.press('Share note')
  await phone.findButton('Create link')
  // TalkBack doesn't reach the note behind another open sheet.
  await phone.waitUntilGone('Share note')
  await phone.back()
  await phone.findButton('Share note')
  await phone.back()
  await phone.waitUntilGone('Share note')

  await phone.press('Projects')
  await phone.press(/^House/)
  await openAndClose(phone, [
    [/^Share project/, /^Create link/],
    [/^Project actions/, /Delete/],
    [/^Add phase/, /^Add to plan/],
  ])
  await phone.back()
  await phone.findButton('Create project')

  await phone.press('Open settings')
  // TalkBack doesn't reach the screen behind an open sheet.
  await phone.waitUntilGone('Create project')
  await openAndClose(phone, [
    [/^Profile/, /^Avatar/],
    [/^App language/, /^Español/],
    [/^Appearance/, /^Dark/],
    [/^Sign-in methods/, /^Email and password Connected/],
    [/^Security/, /PIN/],
    [/^Tutorial/, /^Start over/],
    [/^Notifications Push/, /^On$/],
    [/^Schedule and time/, /^Working hours/],
    [/^Integrations/, /^Google Calendar/],
    [/^Data and AI Manage/, /^Delete/],
    [/^Feedback/, /^Send/],
  ])
  await phone.press(/^Sign-in methods/)
  await phone.press('Google Connect')
  await phone.press('Connect')
  await phone.findButton(/^Google connected/i)
  // Closes the sign-in method, the panel and the settings.
  for (let layer = 0; layer < 3; layer += 1) await phone.back()
  await phone.waitUntilGone(/^Feedback/)
  // The screen from which the settings were opened.
  await phone.findButton('Create project')
})
