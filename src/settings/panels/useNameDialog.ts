import {useState} from 'react'
import {writeAndVerifyOnFailure} from '@/auth/api/writeAndVerifyOnFailure'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {readUserProfile} from '@/auth/session/record'
import {showAlert} from '@/platform/alerts'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {settingsCopy} from '../copy'
import type {ProfilePanelProps} from './profileProps'

/** Begins with the user's name each time it opens. */
export function useNameDialog({apiFetch, user, onUserUpdated}: ProfilePanelProps) {
  const [text, setText] = useState<string | null>(null)
  const {isBusy: isSaving, run} = useSingleFlight()
  const close = () => setText(null)

  async function send(name: string) {
    const {misc} = settingsCopy
    try {
      const body = JSON.stringify({name})
      await writeAndVerifyOnFailure(
        apiFetch,
        async () => onUserUpdated(await apiFetch('/users/me', {method: 'PATCH', body})),
        async look => {
          const profile = readUserProfile(await look('/users/me'))
          if (profile?.name !== name) return false
          onUserUpdated(profile)
          return true
        },
      )
      close()
    } catch (error) {
      showErrorAlert(misc.nameSaveFailed, error, misc.tryAgain)
    }
  }

  return {
    isOpen: text !== null,
    text: text ?? '',
    isSaving,
    open: () => setText(user?.name ?? ''),
    type: setText,
    close,
    save: () => {
      const name = text?.trim()
      if (name) void run(() => send(name))
      else showAlert(settingsCopy.misc.nameEmpty)
    },
  }
}
