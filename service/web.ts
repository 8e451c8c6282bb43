/** Serves the app's browser build: its files, and index.html for all other paths. */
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
 * Adds the URLs of the services to the page. Their host is the one that the page was requested from, so that
 * other devices can reach them.
 */
export function createWebApp(folder: string, services: Services) {
  const app = new Hono()
  const page = (pageUrl: string) => {
    const toReachableOrigin = (serviceUrl: string) => {
      const url = new URL(serviceUrl)
      url.hostname = new URL(pageUrl).hostname
      return JSON.stringify(url.origin)
    }
    const script = `tandeoApiUrl = ${toReachableOrigin(services.api)}; tandeoSpeechUrl = ${toReachableOrigin(services.speech)}`
    return readFileSync(join(folder, 'index.html'), 'utf8').replace(
      '<head>',
      () => `<head><script>${script}</script>`,
    )
  }
  app.use(async (context, next) => {
    await next()
    // These file names contain a hash of the content. Missing files aren't cached, since the next build may
    // add them.
    const isImmutable = context.res.ok && /^\/(_expo\/static|assets)\//.test(context.req.path)
    context.header('cache-control', isImmutable ? `max-age=${YEAR_S}, immutable` : 'no-cache')
  })
  app.use(compress())
  app.get('/', context => context.html(page(context.req.url)))
  app.use(serveStatic({root: folder}))
  // A missing script or image must not be answered with the page.
  app.get('*', (context, next) =>
    context.req.header('accept')?.includes('text/html')
      ? context.html(page(context.req.url))
      : next(),
  )
  return app
}
