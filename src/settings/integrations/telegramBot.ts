import {parseUrl} from '@/auth/api/origin'
import type {UserSettings} from '../userSettings'

const TELEGRAM_HOSTS = ['t.me', 'www.t.me', 'telegram.me', 'www.telegram.me']

export const isTelegramBotConnected = ({botStatus}: Pick<UserSettings, 'botStatus'>): boolean =>
  botStatus === 'linked'

export const canEnableTelegramNotifications = (
  settings: Pick<UserSettings, 'botStatus' | 'notificationsEnabled'>,
): boolean => isTelegramBotConnected(settings) && settings.notificationsEnabled === true

/**
 * Returns the link that opens the bot's chat for this account, or null if the response contains no
 * valid one.
 */
export function getTelegramStartLink(reply: unknown): string | null {
  const {url, link} = (reply ?? {}) as Record<string, unknown>
  const text = typeof reply === 'string' ? reply : url || link
  const address = typeof text === 'string' ? parseUrl(text) : null
  const isStartLink =
    address?.protocol === 'https:' &&
    TELEGRAM_HOSTS.includes(address.hostname.toLowerCase()) &&
    address.pathname !== '/' &&
    Boolean(address.searchParams.get('start'))
  return isStartLink ? (text as string) : null
}

/** Returns the same link for the Telegram app, or null. */
export function getTelegramNativeStartLink(link: string): string | null {
  const address = parseUrl(link)
  const domain = address?.pathname.replace(/^\/+/, '')
  const start = address?.searchParams.get('start')
  return domain && start ? `tg://resolve?${new URLSearchParams({domain, start})}` : null
}
