/*
 * Checks that an uploaded call recording becomes one note even if it is sent twice, that its audio
 * is kept only on request, and that an empty recording is refused.
 */
import {createTestService} from '../testing'

const bytes = new TextEncoder().encode('sound')

function setUp() {
  const anna = createTestService()
  anna.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  // Calls the service directly with the file's bytes in the body. Sends with the same key count as
  // one request, and `fields` can replace the file.
  const send = (fields: Record<string, unknown>, key = 'a') =>
    anna.service.handle({
      method: 'POST',
      path: '/notes/call-note',
      query: new URLSearchParams(),
      headers: {
        authorization: `Bearer ${anna.accessToken}`,
        'x-fingerprint': anna.fingerprint,
        'idempotency-key': key,
      },
      body: {file: {name: 'call.weba', type: 'audio/webm', bytes}, ...fields},
    })
  return {anna, send}
}

interface Stored {
  summary: string
  transcript: string
  text: string
  audioUrl?: string
  content: {content: {type: string; attrs?: {audioUrl: string}}[]}
}

test('a call sent twice creates one note, with its audio only if requested', () => {
  const {anna, send} = setUp()
  expect(send({title: 'Planning', saveAudio: 'true'}).status).toBe(200)
  expect(send({title: 'Planning', saveAudio: 'true'}).status).toBe(200)
  const [note, ...others] = anna.request<Stored[]>('GET', '/notes')
  expect(others).toEqual([])
  expect(note).toMatchObject({title: 'Planning', kind: 'call', text: note!.transcript})
  expect(note!.text).not.toContain(note!.summary)
  // The first block of the content plays the same audio that the note refers to.
  expect(note!.content.content[0]!.attrs!.audioUrl).toBe(note!.audioUrl)
  expect(note!.audioUrl).toMatch(/^\/media\/./)

  // A new key makes a second note. Without saved audio its content is just the paragraph.
  send({saveAudio: 'false'}, 'b')
  const second = anna.request<Stored[]>('GET', '/notes').find(({audioUrl}) => !audioUrl)
  expect(second!.content.content.map(({type}) => type)).toEqual(['paragraph'])
  const {items} = anna.request<{items: {eventType: string}[]}>('GET', '/activity')
  // Three sends with two different keys leave two entries, so the retry added none.
  expect(items.map(({eventType}) => eventType)).toEqual([
    'callRecording.created',
    'callRecording.created',
  ])
})

test('an empty recording is refused as having no speech', () => {
  const {send} = setUp()
  // No bytes at all, so there is nothing to transcribe.
  const file = {name: 'call.weba', type: 'audio/webm', bytes: new Uint8Array()}
  expect(send({file})).toMatchObject({status: 422, body: {code: 'EMPTY_TRANSCRIPTION'}})
})
