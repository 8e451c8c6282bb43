import {useState} from 'react'
import {tellFailure} from '@/auth/api/tellFailure'
import {showAlert} from '@/platform/alerts'
import {settingsCopy} from '../copy'
import type {ProfilePanelProps} from './profileProps'

/** Begins with the user's name each time it opens. */
export function useNameDialog({apiFetch, user, onUserUpdated}: ProfilePanelProps) {
  const [text, setText] = useState<string | null>(null)
  const [isSaving, setSaving] = useState(false)
  const close = () => setText(null)

  async function save() {
    const name = text?.trim()
    const {misc} = settingsCopy
    if (isSaving) return
    if (!name) return showAlert(misc.nameEmpty)
    setSaving(true)
    try {
      const body = JSON.stringify({name})
      onUserUpdated(await apiFetch('/users/me', {method: 'PATCH', body}))
      close()
    } catch (error) {
      tellFailure(misc.nameSaveFailed, error, misc.tryAgain)
    }
    setSaving(false)
  }

  return {
    isOpen: text !== null,
    text: text ?? '',
    isSaving,
    open: () => setText(user?.name ?? ''),
    type: setText,
    close,
    save,
  }
}
