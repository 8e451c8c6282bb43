/** Measures dropped frames while scrolling a long list of notes, in Chromium. */
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {reportScrolling} from './longestFrame'

const NOTES = 1000

const sentence = 'Договорились проверить смету, сроки и то, кто за что отвечает.'

function fill(world: World) {
  const request = (method: string, path: string, body?: unknown) =>
    world.service.control!.requestAs({account: demoAccount.email, method, path, body}).body
  const workspaces = request('GET', '/workspaces') as {id: string}[]
  const paragraph = {type: 'paragraph', content: [{type: 'text', text: sentence}]}
  for (let at = 0; at < NOTES; at++) {
    const id = `00000000-0000-4000-8000-${String(at).padStart(12, '0')}`
    request('PUT', `/notes/${id}`, {
      id,
      title: `Заметка ${at}`,
      text: sentence,
      content: {type: 'doc', content: Array.from({length: 20}, () => paragraph)},
      pinned: at % 10 === 0,
      // A quarter are call recordings, whose cards show more.
      ...(at % 4 === 0 && {kind: 'call', recordingDuration: 60 * at + 5}),
      workspaceId: at % 3 === 0 ? null : workspaces[at % workspaces.length]!.id,
    })
  }
}

export async function bench() {
  const world = await startWorld()
  try {
    fill(world)
    const page = await world.open('/notes')
    await signIn(page)
    await page.getByRole('tab', {name: 'Заметки', exact: true}).click()
    await page
      .getByTestId(/^note-card-body-/)
      .first()
      .waitFor()
    await world.settled()
    await reportScrolling(page, `Notes tab with ${NOTES} notes`)
  } finally {
    await world.close()
  }
}
