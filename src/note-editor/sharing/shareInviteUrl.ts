import {clipboard} from '@/platform/clipboard'
import {shareText} from '@/platform/share'
import {sharingCopy} from './copy'

/**
 * Opens the system's share menu, or copies the link in a browser without one. Returns a notice for the user, even if
 * the menu was dismissed.
 */
export async function shareInviteUrl(url: string): Promise<string> {
  try {
    await shareText({title: sharingCopy.inviteLink, message: url})
  } catch (error) {
    const isClosed = error instanceof Error && error.name === 'AbortError'
    if (!isClosed) await clipboard.setText(url)
  }
  return sharingCopy.linkReady
}
