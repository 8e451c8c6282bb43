/** Serves the app's browser build: its files, and its one page for every other address. */
import {readFileSync} from 'node:fs'
import {join} from 'node:path'
import {serveStatic} from '@hono/node-server/serve-static'
import {Hono} from 'hono'
import {compress} from 'hono/compress'

const YEAR_S = 365 * 24 * 60 * 60

interface Services {
  api: string
  speech: string
}

/**
 * The page is told where it finds the services, whatever ports they were given. Another device reaches
 * them all under this machine's name or address.
 */
export function createWebApp(folder: string, services: Services) {
  const app = new Hono()
  const page = (pageUrl: string) => {
    const reach = (serviceUrl: string) => {
      const url = new URL(serviceUrl)
      url.hostname = new URL(pageUrl).hostname
      return JSON.stringify(url.origin)
    }
    const script = `tandeoApiUrl = ${reach(services.api)}; tandeoSpeechUrl = ${reach(services.speech)}`
    return readFileSync(join(folder, 'index.html'), 'utf8').replace(
      '<head>',
      () => `<head><script>${script}</script>`,
    )
  }
  app.use(async (context, next) => {
    await next()
    // The build names these files by their content. One that is missing comes back with the next build.
    const isLasting = context.res.ok && /^\/(_expo\/static|assets)\//.test(context.req.path)
    context.header('cache-control', isLasting ? `max-age=${YEAR_S}, immutable` : 'no-cache')
  })
  // The scripts are several megabytes.
  app.use(compress())
  app.get('/', context => context.html(page(context.req.url)))
  app.use(serveStatic({root: folder}))
  // A missing script or picture must not be answered with the page.
  app.get('*', (context, next) =>
    context.req.header('accept')?.includes('text/html')
      ? context.html(page(context.req.url))
      : next(),
  )
  return app
}
