import {Alert, AppState} from 'react-native'
import {showAlert} from './alerts'

const shown = jest.spyOn(Alert, 'alert').mockReturnValue(undefined)
const titles = () => shown.mock.calls.map(([title]) => title)
const press = (button: number, alert = shown.mock.lastCall) => alert![2]![button]!.onPress!()
let now = Date.now()
jest.spyOn(Date, 'now').mockImplementation(() => now)

/** Dismisses the alert with the back key or a tap outside, `after` ms after it appeared. */
function dismiss(alert = shown.mock.lastCall, after = 1000) {
  now += after
  alert![3]!.onDismiss!()
}

const {mock} = (AppState as object as {addEventListener: jest.Mock}).addEventListener
const [, emitAppState] = mock.calls[0] as [string, (state: string) => void]
function setAppState(state: 'active' | 'background') {
  AppState.currentState = state
  emitAppState(state)
}

beforeEach(() => shown.mockClear())

test('several alerts appear one after the other', () => {
  const answers: string[] = []
  showAlert('Refused', 'Milk')
  showAlert('Delete?', '', [{text: 'No'}, {text: 'Yes', onPress: () => answers.push('yes')}])
  showAlert('Leave?', '', [{text: 'Stay'}], {
    cancelable: true,
    onDismiss: () => answers.push('dismissed'),
  })
  expect(titles()).toEqual(['Refused'])
  press(0)
  press(1)
  dismiss()
  expect(titles()).toEqual(['Refused', 'Delete?', 'Leave?'])
  expect(answers).toEqual(['yes', 'dismissed'])
})

test('an alert opened in the background, or just before, appears when the app is active again', () => {
  const answers: string[] = []
  showAlert('Just before', '', undefined, {
    cancelable: true,
    onDismiss: () => answers.push('before'),
  })
  const lost = shown.mock.lastCall
  setAppState('background')
  showAlert('Away')
  setAppState('active')
  // If Android did show the first alert, dismissing it has no effect.
  dismiss(lost)
  expect([titles(), answers]).toEqual([['Just before', 'Just before'], []])
  dismiss()
  expect([titles().at(-1), answers]).toEqual(['Away', ['before']])
  dismiss()
})

test('the back key presses the cancel button, and a double tap doesn’t dismiss an alert', () => {
  const answers: string[] = []
  const answer = (text: string) => ({text, onPress: () => answers.push(text)})
  showAlert('Delete?', '', [answer('Delete'), {...answer('Cancel'), style: 'cancel'}])
  dismiss(shown.mock.lastCall, 100)
  expect([titles(), answers]).toEqual([['Delete?', 'Delete?'], []])
  dismiss()
  expect(answers).toEqual(['Cancel'])
  showAlert('Which?', '', [answer('One'), answer('Two')])
  expect(shown.mock.lastCall![3]!.cancelable).toBe(false)
  press(0)
})
