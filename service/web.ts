/** Serves the app's browser build: its files, and its one page for every other address. */
import {serveStatic} from '@hono/node-server/serve-static'
import {Hono} from 'hono'

const YEAR_S = 365 * 24 * 60 * 60

export function createWebApp(folder: string) {
  const app = new Hono()
  app.use(async (context, next) => {
    await next()
    // The build names these files by their content.
    const isLasting = context.req.path.startsWith('/_expo/static/')
    context.header('cache-control', isLasting ? `max-age=${YEAR_S}, immutable` : 'no-cache')
  })
  app.use(serveStatic({root: folder}))
  // A missing script or picture must not be answered with the page.
  app.get('*', async (context, next) =>
    context.req.header('accept')?.includes('text/html')
      ? serveStatic({root: folder, path: 'index.html'})(context, next)
      : next(),
  )
  return app
}
