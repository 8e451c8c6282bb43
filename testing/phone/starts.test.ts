import {device, getTestEnvironment} from './device'
import {journey, signIn} from './phone'

const PIN = '2468'

journey('after entering the PIN, the tapped link or notification is opened', async phone => {
  const enter = async () => {
    for (const digit of PIN) await phone.press(digit)
    await phone.press('Confirm PIN')
  }
  await signIn(phone, async () => {
    await enter()
    await phone.see('Confirm your PIN')
    await enter()
  })
  await phone.findButton('Open task: Buy paint')

  const {taskId, eventId, noteId} = getTestEnvironment().service
  device.startLink = `tandeomobile://calendar?openEventId=${eventId}`
  await phone.restart()
  await phone.see('Enter your PIN')
  await enter()
  await phone.see('Edit event')
  await phone.back()

  device.startLink = null
  const data = {taskId, runId: 'run', status: 'COMPLETED', noteId}
  device.startTap = {
    actionIdentifier: 'expo.modules.notifications.actions.DEFAULT',
    notification: {request: {identifier: 'finished', content: {data}}},
  }
  await phone.restart()
  await phone.see('Enter your PIN')
  await enter()
  await phone.findButton('Share note')
  await phone.back()

  await phone.follow('https://tandeo.example/invite/unknown')
  await phone.see('It may have been revoked or expired.')
})
