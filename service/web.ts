/** Serves the app's browser build: its files, and its one page for every other address. */
import {readFileSync} from 'node:fs'
import {join} from 'node:path'
import {serveStatic} from '@hono/node-server/serve-static'
import {Hono} from 'hono'

const YEAR_S = 365 * 24 * 60 * 60

/** `apiUrl` is where this build's page finds the service, whatever ports they were given. */
export function createWebApp(folder: string, apiUrl: string) {
  const app = new Hono()
  const page = () =>
    readFileSync(join(folder, 'index.html'), 'utf8').replace(
      '<head>',
      () => `<head><script>tandeoApiUrl = ${JSON.stringify(apiUrl)}</script>`,
    )
  app.use(async (context, next) => {
    await next()
    // The build names these files by their content.
    const isLasting = context.req.path.startsWith('/_expo/static/')
    context.header('cache-control', isLasting ? `max-age=${YEAR_S}, immutable` : 'no-cache')
  })
  app.get('/', context => context.html(page()))
  app.use(serveStatic({root: folder}))
  // A missing script or picture must not be answered with the page.
  app.get('*', (context, next) =>
    context.req.header('accept')?.includes('text/html') ? context.html(page()) : next(),
  )
  return app
}
