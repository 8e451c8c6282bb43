/** The account that a newcomer finds ready to sign in to, in the middle of a life. */
import {existsSync, renameSync, rmSync} from 'node:fs'
import {DatabaseSync} from 'node:sqlite'
import {randomToken} from './accounts/tokens'
import {createService} from './createService'
import {createDemoClock} from './demoLife/clock'
import {type DemoUser, seedDemoAccount, type Request} from './demoLife/seedDemoAccount'
import {serviceModules} from './modules'
import {type NewNotification, notify} from './notifications'
import {addChat, type NewChat} from './records/chats'
import {connectCalendar} from './records/googleCalendar'
import {DAY} from './records/time'
import type {ServiceModule, Mail, ServiceLocale, ServiceOptions} from './types'
import {objectOrEmpty, stringOrEmpty} from './payload'

/** One life in each language. */
export const demoAccounts: Record<ServiceLocale, {email: string; name: string}> = {
  ru: {email: 'demo@tandeo.app', name: 'Анна Соколова'},
  en: {email: 'demo.en@tandeo.app', name: 'Anna Collins'},
  es: {email: 'demo.es@tandeo.app', name: 'Ana Soler'},
}
export const demoAccount = {...demoAccounts.ru, password: 'tandeo-demo-1'}

/** What no device could ask for; only the service that writes the demo knows these addresses. */
const demoModule: ServiceModule = {
  routes: [
    {
      method: 'POST',
      path: '/demo/notifications',
      handle(context) {
        const {isRead, ...notification} = context.request.body as NewNotification & {
          isRead: boolean
        }
        notify(context, context.userId, notification, {isRead})
      },
    },
    {
      method: 'POST',
      path: '/demo/chats',
      handle: context => addChat(context, context.request.body as NewChat),
    },
    {
      method: 'POST',
      path: '/demo/google-calendar',
      handle: context =>
        connectCalendar(
          context,
          context.userId,
          stringOrEmpty(objectOrEmpty(context.request.body).email),
        ),
    },
    {
      method: 'POST',
      path: '/demo/password',
      isPublic: true,
      handle({db, passwords, request}) {
        const {email, password} = request.body as {email: string; password: string}
        const user = db.prepare('SELECT passwordHash FROM users WHERE email = ?').get(email)
        if (passwords.verify(password, user?.passwordHash as string)) return
        db.prepare('UPDATE users SET passwordHash = ? WHERE email = ?').run(
          passwords.hash(password),
          email,
        )
      },
    },
  ],
}

type DemoOptions = Pick<ServiceOptions, 'databasePath' | 'now' | 'randomBytes' | 'origin'> & {
  /** Only the first for the journeys, which read its words. */
  locales?: readonly ServiceLocale[]
  timeZone?: string
  password?: string
}

function hasAccounts(databasePath: string, locales: readonly ServiceLocale[], draftPath: string) {
  if (!existsSync(databasePath)) return false
  const db = new DatabaseSync(databasePath)
  const find = db.prepare('SELECT 1 FROM users WHERE email = ?')
  const isComplete = locales.every(locale => find.get(demoAccounts[locale].email))
  if (!isComplete) db.prepare('VACUUM INTO ?').run(draftPath)
  db.close()
  return isComplete
}

/**
 * Lives the last weeks of each account through on a clock of its own, so that everything has the age that
 * it should have. Has to end before the service itself opens the database.
 */
export function ensureDemoAccount({databasePath, locales = ['ru'], ...options}: DemoOptions) {
  // A start that is broken off must not leave half a life behind.
  const draftPath = `${databasePath}.new`
  for (const ending of ['', '-wal', '-shm']) rmSync(draftPath + ending, {force: true})
  const isComplete = hasAccounts(databasePath, locales, draftPath)
  for (const locale of locales)
    seedDemoDatabase({...options, locale, databasePath: isComplete ? databasePath : draftPath})
  if (!isComplete) renameSync(draftPath, databasePath)
}

function seedDemoDatabase({
  now,
  locale,
  timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone,
  password = demoAccount.password,
  ...options
}: Omit<DemoOptions, 'locales'> & {locale: ServiceLocale}) {
  const account = demoAccounts[locale]
  const clock = createDemoClock(timeZone, now())
  const mails: Mail[] = []
  const service = createService(
    {
      ...options,
      now: clock.now,
      accessTokenLifetimeMs: 60 * DAY,
      onMail: mail => void mails.push(mail),
    },
    [...serviceModules, demoModule],
  )

  const requestWith =
    (headers: Record<string, string>): Request =>
    <Body>(method: string, path: string, body?: unknown) => {
      const reply = service.handle({
        method,
        path,
        query: new URLSearchParams(),
        headers: {...headers, 'x-locale': locale, 'x-timezone': timeZone},
        body,
      })
      if (reply.status >= 400) {
        throw new Error(`${method} ${path}: ${reply.status} ${JSON.stringify(reply.body)}`)
      }
      return reply.body as Body
    }
  const asNobody = requestWith({})

  function signUp(account: {name: string; email: string; password: string}): DemoUser {
    asNobody('POST', '/auth/register/email', account)
    const link = mails.findLast(({to}) => to === account.email)?.link ?? ''
    const token = URL.parse(link)?.searchParams.get('token')
    const session = asNobody<{accessToken: string; user: {id: string}}>(
      'POST',
      '/auth/confirm/email',
      {token},
    )
    const request = requestWith({authorization: `Bearer ${session.accessToken}`})
    request('PATCH', '/user-settings', {lang: locale, timezone: timeZone})
    return {request, userId: session.user.id}
  }

  try {
    clock.goTo(clock.startedAt - 30 * DAY)
    const {request} = signUp({...account, password})
    seedDemoAccount({email: account.email, locale, request, clock}, friend =>
      // Nobody signs in as them.
      signUp({...friend, password: randomToken(options.randomBytes)}),
    )
    request('POST', '/auth/logout')
  } catch (error) {
    if (!(error instanceof Error && error.message.includes('/auth/register/email: 409')))
      throw error
    // It's there already; what is printed at the start has to open it.
    asNobody('POST', '/demo/password', {email: account.email, password})
  } finally {
    service.close()
  }
}
