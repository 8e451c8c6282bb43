import {device, getTestEnvironment} from './device'
import {testOnPhone, signIn} from './phone'

const PIN = '2468'

testOnPhone('after entering the PIN, the tapped link or notification is opened', async phone => {
  const enter = async () => {
    for (const digit of PIN) await phone.press(digit)
    await phone.press('Confirm PIN')
  }
  await signIn(phone, async () => {
    await enter()
    await phone.findText('Confirm your PIN')
    await enter()
  })
  await phone.findButton('Open task: Buy paint')

  const {taskId, eventId, noteId} = getTestEnvironment().service
  device.initialUrl = `tandeomobile://calendar?openEventId=${eventId}`
  await phone.restart()
  await phone.findText('Enter your PIN')
  await enter()
  await phone.findText('Edit event')
  await phone.back()

  device.initialUrl = null
  const data = {taskId, runId: 'run', status: 'COMPLETED', noteId}
  device.initialTap = {
    actionIdentifier: 'expo.modules.notifications.actions.DEFAULT',
    notification: {request: {identifier: 'finished', content: {data}}},
  }
  await phone.restart()
  await phone.findText('Enter your PIN')
  await enter()
  await phone.findButton('Share note')
  await phone.back()

  await phone.openUrl('https://tandeo.example/invite/unknown')
  await phone.findText('It may have been revoked or expired.')
})
