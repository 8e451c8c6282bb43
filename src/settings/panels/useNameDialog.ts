import {useState} from 'react'
import {sendOnce} from '@/auth/api/sendOnce'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {readUserProfile} from '@/auth/session/record'
import {showAlert} from '@/platform/alerts'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {settingsCopy} from '../copy'
import type {UserPanelProps} from './userPanelProps'

/** The field starts with the user's current name each time the dialog opens. */
export function useNameDialog({apiFetch, user, onUserUpdated}: UserPanelProps) {
  const [text, setText] = useState<string | null>(null)
  const {isBusy: isSaving, run} = useSingleFlight()
  const close = () => setText(null)

  async function send(name: string) {
    const {misc} = settingsCopy
    try {
      const body = JSON.stringify({name})
      const send = sendOnce(apiFetch, {
        async findResult(read) {
          const profile = readUserProfile(await read('/users/me'))
          return profile?.name === name && profile
        },
      })
      onUserUpdated(await send('/users/me', {method: 'PATCH', body}))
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
