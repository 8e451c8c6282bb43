import {journey, type Phone, signIn} from './phone'

/** Presses each control, checks that its view opens, and closes it with Back. */
async function openAndClose(
  phone: Phone,
  places: readonly (readonly [control: RegExp, inside: RegExp])[],
) {
  for (const [control, inside] of places) {
    await phone.press(control)
    await phone.findButton(inside)
    await phone.back()
    await phone.gone(inside)
  }
}

journey('every tab, a note, a project, and the settings with their panels', async phone => {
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
    [/^Share note/, /^Create link/],
  ])
  await phone.back()
  await phone.gone('Share note')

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
  await phone.gone(/^Feedback/)
  // The screen from which the settings were opened.
  await phone.findButton('Create project')
})
