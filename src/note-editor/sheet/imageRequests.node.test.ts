import {i18n} from '@/i18n/i18n'
import {createVirtualClock} from '../../../testing/virtualClock'
import type {NoteImagePickerPayload} from '../kit/messages'
import type {EditorHandle} from '../kit/types'
import {createImageRequests} from './imageRequests'

beforeAll(() => i18n.setLanguage('en'))

function setUp() {
  const log: unknown[] = []
  const clock = createVirtualClock()
  let requestId = ''
  const editor = {
    whenEditable: async () => {},
    setImage: async (url: string) => void log.push(url),
    injectJS: (script: string) => (requestId = /note-image-\d+-\w+/.exec(script)![0]),
  } as unknown as EditorHandle
  const images = createImageRequests({clock, editor, renewSession: () => log.push('renewed')})
  const answer = (payload: Partial<NoteImagePickerPayload>) =>
    images.answer({requestId, status: 'started', ...payload})
  return {log, clock, images, answer}
}

test('the selected image is inserted, and answers to other requests are ignored', async () => {
  const {log, images, answer} = setUp()
  const chosen = images.request()
  answer({status: 'fallback'})
  answer({requestId: 'other', status: 'success', url: 'no'})
  answer({status: 'success', url: 'https://a.b/c.png'})
  await chosen
  expect(log).toEqual(['https://a.b/c.png'])
})

test('a second request is refused while one is pending, and requests time out', async () => {
  const {clock, images} = setUp()
  const first = images.request()
  await expect(images.request()).rejects.toThrow('The image picker is already open')
  const rejection = expect(first).rejects.toThrow('Picking an image took too long')
  await clock.advance(125_000)
  await rejection
  const next = images.request()
  images.end()
  await expect(next).rejects.toThrow('Could not add the image')
})

test('an expired session is renewed', async () => {
  const {log, images, answer} = setUp()
  const chosen = images.request()
  answer({status: 'error', statusCode: 401, message: 'Sign in again'})
  await expect(chosen).rejects.toThrow('Sign in again')
  expect(log).toEqual(['renewed'])
})
