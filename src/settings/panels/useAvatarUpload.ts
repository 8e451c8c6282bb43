import {useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {startAbortTimeout} from '@/auth/api/timeout'
import {showAlert} from '@/platform/alerts'
import {files} from '@/platform/files'
import {filePickers} from '@/platform/pickers'
import type {PickedImage} from '@/platform/types'
import {settingsCopy} from '../copy'
import type {UserPanelProps} from './userPanelProps'

const AVATAR_MIME_TYPES = ['image/jpeg', 'image/png', 'image/webp']
const AVATAR_MAX_BYTES = 5 * 1024 * 1024
/** Enough for the largest allowed file at 20 KB/s. */
const UPLOAD_TIMEOUT_MS = 5 * 60_000

export async function buildAvatarMultipartFormData({uri, name, type}: PickedImage) {
  const form = new FormData()
  await files.addToForm(form, 'file', {
    uri,
    name: name?.trim() || `avatar-${Date.now()}.jpg`,
    type: type ?? 'image/jpeg',
  })
  return form
}

export function useAvatarUpload({apiFetch, onUserUpdated}: UserPanelProps) {
  const [isUploading, setUploading] = useState(false)

  async function upload() {
    const {misc} = settingsCopy
    const image = await filePickers.pickSquareImage()
    if (!image) return
    if (image.type && !AVATAR_MIME_TYPES.includes(image.type)) {
      return showAlert(misc.badFormatTitle, misc.badFormatBody)
    }
    if (image.size && image.size > AVATAR_MAX_BYTES) {
      return showAlert(misc.fileTooBigTitle, misc.fileTooBigBody)
    }
    const body = await buildAvatarMultipartFormData(image)
    const timeout = startAbortTimeout(UPLOAD_TIMEOUT_MS)
    try {
      const {signal} = timeout
      onUserUpdated(await apiFetch('/users/me/avatar', {method: 'POST', body, signal}))
    } finally {
      timeout.stop()
    }
  }

  return {
    isUploading,
    async choose() {
      const {misc} = settingsCopy
      setUploading(true)
      try {
        await upload()
      } catch (error) {
        showErrorAlert(misc.avatarUpdateFailed, error, misc.tryAgain)
      }
      setUploading(false)
    },
  }
}
