/*
 * Builds a small web folder in a temporary directory and checks what createWebApp answers for
 * pages, scripts, missing scripts and a path that climbs out of the folder. All cases share the
 * folder, which is removed after the last one, while each case makes its own app.
 */
import {mkdirSync, mkdtempSync, rmSync, writeFileSync} from 'node:fs'
import {tmpdir} from 'node:os'
import {join} from 'node:path'
import {createWebApp} from './web'

const outside = mkdtempSync(join(tmpdir(), 'tandeo-web-'))
const folder = join(outside, 'web')
mkdirSync(join(folder, '_expo/static'), {recursive: true})
writeFileSync(join(folder, 'index.html'), '<head>the page')
writeFileSync(join(folder, '_expo/static/app.js'), 'the script')
// Lies next to the served folder, one level up, so that '/..%2fsecret.txt' names a file that does
// exist.
writeFileSync(join(outside, 'secret.txt'), 'the secret')
afterAll(() => rmSync(outside, {recursive: true}))

const PAGE_SERVED =
  '<head><script>tandeoApiUrl = "http://192.168.1.5:4010"; tandeoSpeechUrl = "http://192.168.1.5:4012"</script>the page'
const PAGE = 'text/html,application/xhtml+xml'

test.each([
  ['the start', '/', PAGE, PAGE_SERVED, false],
  ['an address inside the app', '/tasks/1?from=today', PAGE, PAGE_SERVED, false],
  ['a script', '/_expo/static/app.js', '*/*', 'the script', true],
  ['a script that is gone', '/_expo/static/old.js', '*/*', undefined, false],
  ['a file outside', '/..%2fsecret.txt', '*/*', undefined, false],
])('%s', async (_address, path, accept, content, isImmutable) => {
  // Both services are given as localhost, so PAGE_SERVED matches only if the request's host
  // replaces it and ports 4010 and 4012 stay.
  const app = createWebApp(folder, {
    api: 'http://localhost:4010',
    speech: 'http://localhost:4012',
  })
  const response = await app.request(`http://192.168.1.5:4011${path}`, {headers: {accept}})
  expect(response.status).toBe(content ? 200 : 404)
  if (content) expect(await response.text()).toBe(content)
  expect(response.headers.get('cache-control')?.includes('immutable')).toBe(isImmutable)
})
