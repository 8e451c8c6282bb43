import {testOnPhone, type Phone, signIn} from './phone'

/** The fields of an editor, each with the accessibility label of its picker's backdrop. */
type Pickers = readonly (readonly [field: string | RegExp, backdrop: string])[]

const taskPickers: Pickers = [
  [/^Date/, 'Close date picker'],
  [/^Project/, 'Close workspace picker'],
  [/^Priority/, 'Close priority picker'],
  [/^Remind/, 'Close reminder picker'],
  [/^Duration/, 'Close duration picker'],
  [/^Deadline/, 'Close date picker'],
]
const eventPickers: Pickers = [
  [/^Date/, 'Close date picker'],
  [/^(All day|\d\d:\d\d)/, 'Close time picker'],
  [/^Project/, 'Close project picker'],
  [/^Remind/, 'Close reminder picker'],
]

async function openEach(phone: Phone, pickers: Pickers) {
  for (const [field, backdrop] of pickers) {
    await phone.press(field)
    await phone.findButton(backdrop)
    await phone.back()
    await phone.waitUntilGone(backdrop)
  }
}

testOnPhone('pickers are on top, Back closes them, and a form survives a restart', async phone => {
  await signIn(phone)
  await phone.press('Open task: Buy paint')
  await openEach(phone, taskPickers)
  await phone.press('Repeat')
  await phone.answerAlert('Repeat for an existing task', 'OK')
  await phone.back()

  await phone.press(/^Visit the tiler/)
  await openEach(phone, eventPickers)
  await phone.type('Title', 'Visit the painter')
  await phone.back()
  await phone.answerAlert('Discard changes?', 'Keep editing')
  await phone.findButton('Save')
  await phone.back()
  await phone.answerAlert('Discard changes?', 'Discard')
  await phone.findButton('Notifications')

  await phone.press('Create')
  await phone.press('Task')
  await openEach(phone, [...taskPickers, ['Repeat', 'Close repeat picker']])
  await phone.back()
  await phone.press('Event')
  await openEach(phone, [...eventPickers, ['Repeat', 'Close repeat picker']])
  await phone.back()
  await phone.findButton('Event')

  await phone.press('Task')
  await phone.type('Task title', 'Call the electrician')
  await phone.setAppState('background')
  await phone.restart()
  await phone.press('Create')
  await phone.press('Task')
  await phone.back()
  await phone.answerAlert('Discard changes?', 'Keep editing')
  await phone.press('Create')
  await phone.back()
  await phone.press('Tasks')
  await phone.findButton('Open task: Call the electrician')
})
