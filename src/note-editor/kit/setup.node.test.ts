import {editorHtml} from './editorHtml'
import {getPeerColor} from './peerColor'
import {decodeText, encodeText, type EditorSetup, mapStringsDeep} from './setup'
import {getNoteCollaborationSocketUrl, normalizeNoteCollaborationSocketUrl} from './socketUrl'

test.each([
  ["it's 100 % «ё» 🙂"],
  ['</script><script>alert(1)</script> $& $1'],
  ['half \ud83d of \udca9 an emoji 🙂\ud83d'],
  ['%27 %u0041 %zz'],
  [''],
])('%j is unchanged after encoding and decoding', text => {
  const encoded = encodeText(text)
  expect(encoded).toMatch(/^[\w\-.!~*()%]*$/)
  expect(decodeText(encoded)).toBe(text)
})

test('mapStringsDeep changes strings at any depth and nothing else', () => {
  const value = {a: 'x', b: {c: 'y', d: null, e: 3, f: true}}
  expect(mapStringsDeep(value, text => text.toUpperCase())).toEqual({
    a: 'X',
    b: {c: 'Y', d: null, e: 3, f: true},
  })
})

test('no text in the setup or code can close one of the page’s two scripts', () => {
  const html = editorHtml({
    language: 'es',
    code: 'run("$&")',
    setup: {nonce: 'n0', bridges: ['</script><script>']} as unknown as EditorSetup,
    styles: [],
    baseUrl: 'https://api.test/',
  })
  expect(html.match(/<script /g)).toHaveLength(2)
  expect(html.match(/<\/script>/g)).toHaveLength(2)
  expect(html).toContain('<html lang="es">')
  expect(html).toContain('run("$&")')
  expect(html).toContain(`script-src 'nonce-n0'`)
  expect(html).toContain('connect-src https://api.test wss://api.test')
})

test('a user ID always gets the same colour', () => {
  expect(getPeerColor('abc')).toBe('#06b6d4')
  expect(getPeerColor('3f0c9b1e-0000-4000-8000-0123456789ab')).toMatch(/^#[0-9a-f]{6}$/)
})

test.each([
  ['https://api.test', undefined, 'https://api.test/notes-collaboration'],
  ['https://api.test/v1/', undefined, 'https://api.test/v1/notes-collaboration'],
  ['https://api.test/ws', undefined, 'https://api.test/ws/notes-collaboration'],
  ['https://api.test', 'http://localhost:3000/ws', 'https://api.test/notes-collaboration'],
  ['https://api.test', ' https://live.test/ws/ ', 'https://live.test/notes-collaboration'],
])('API URL %s with override %s gives the socket URL %s', (api, override, url) => {
  expect(getNoteCollaborationSocketUrl(api, override)).toBe(url)
  expect(normalizeNoteCollaborationSocketUrl(url)).toBe(url)
})
