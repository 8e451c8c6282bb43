import {useState} from 'react'
import {isRecord, readableReasonOrEmpty, UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import {parseUrl} from '@/auth/api/origin'
import {providerBrowser} from '@/auth/api/providerBrowser'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {
  getOAuthRedirectUri,
  getTelegramOidcAuthorizationUrl,
  getTelegramOidcLinkStartPath,
} from '@/auth/oauth'
import {readUserProfile} from '@/auth/session/record'
import type {UserProfile} from '@/auth/types'
import {createAppUrl} from '@/platform/links'
import {settingsCopy} from '../copy'
import type {SignInMethod, SignInMethodId} from './signInMethods'
import type {UserPanelProps} from './userPanelProps'

function parseGoogleUrl(reply: unknown): string | null {
  const {url, authorizationUrl, authUrl} = isRecord(reply) ? reply : {url: reply}
  const address = url || authorizationUrl || authUrl
  return typeof address === 'string' ? address : null
}

const isLinked = ({authProviders}: UserProfile, {id}: SignInMethod) =>
  authProviders?.some(({provider}) => provider === id) === true

/** Connects and disconnects sign-in methods. */
export function useSignInMethodLinking({apiFetch, user, onUserUpdated}: UserPanelProps) {
  const [busyId, setBusyId] = useState<SignInMethodId | null>(null)

  const reloadUser = async () => onUserUpdated(await apiFetch('/users/me'))

  /** Returns whether it succeeded; shows an alert on failure. */
  async function run(
    {id, title}: SignInMethod,
    work: () => Promise<unknown>,
    fallbackMessage: string,
  ) {
    setBusyId(id)
    try {
      await work()
      return true
    } catch (error) {
      showErrorAlert(title, error, fallbackMessage)
      return false
    } finally {
      setBusyId(null)
    }
  }

  async function openProvider(url: string, returnUrl: string) {
    const result = await providerBrowser.openAuthSession(url, returnUrl)
    if (result.type !== 'success') return
    const refusal = parseUrl(result.url)?.searchParams.get('error')
    if (refusal) throw new UserFacingError(readableReasonOrEmpty(refusal))
    await reloadUser()
  }

  async function linkGoogle() {
    const redirectUri = getOAuthRedirectUri()
    const body = JSON.stringify({redirectUri})
    const url = parseGoogleUrl(await apiFetch('/auth/link/google/start', {method: 'POST', body}))
    if (!url) throw new UserFacingError(settingsCopy.misc.googleLinkMissing)
    await openProvider(url, redirectUri)
  }

  async function linkTelegram() {
    const returnUrl = createAppUrl('/settings', {
      telegramLink: 'callback',
      // A unique URL per attempt, so that an earlier callback isn't mistaken for the new one.
      telegramLinkAttempt: String(Date.now()),
    })
    const reply = await apiFetch(getTelegramOidcLinkStartPath(returnUrl))
    const url = getTelegramOidcAuthorizationUrl(reply)
    if (!url) throw new UserFacingError(settingsCopy.signIn.connectError)
    await openProvider(url, returnUrl)
  }

  /** An Apple account can only be linked on Apple devices. */
  const linkApple = () => Promise.reject(new UserFacingError(settingsCopy.signIn.appleUnavailable))

  return {
    busyId,
    connect(method: SignInMethod) {
      const link = {google: linkGoogle, apple: linkApple, telegram: linkTelegram}
      if (method.id === 'email') return Promise.resolve(false)
      return run(method, link[method.id], settingsCopy.signIn.connectError)
    },
    connectEmail(method: SignInMethod, email: string, password: string) {
      const body = JSON.stringify({email, password})
      const link = () => apiFetch('/auth/link/email', {method: 'POST', body})
      return run(method, link, settingsCopy.signIn.connectError)
    },
    disconnect(method: SignInMethod) {
      const unlink = async () => {
        const send = sendOnce(apiFetch, {
          async findResult(read) {
            const reply = await read('/users/me')
            const profile = readUserProfile(reply)
            if (!profile || !Array.isArray((reply as Partial<UserProfile>).authProviders))
              throw new TypeError('The reply holds no sign-in methods')
            return !isLinked(profile, method)
          },
        })
        await send(`/auth/link/${method.id}`, {method: 'DELETE'})
        const authProviders = user?.authProviders?.filter(({provider}) => provider !== method.id)
        await reloadUser().catch(() => onUserUpdated({...user, authProviders}))
      }
      return run(method, unlink, settingsCopy.signIn.disconnectError)
    },
  }
}

export type SignInMethodLinking = ReturnType<typeof useSignInMethodLinking>
