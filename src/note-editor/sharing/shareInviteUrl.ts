import {clipboard} from '@/platform/clipboard'
import {shareText} from '@/platform/share'
import {sharingCopy} from './copy'

/** Who closes the system's menu has seen it; a browser without one gets the link on its clipboard. */
export async function shareInviteUrl(url: string): Promise<string> {
  try {
    await shareText({title: sharingCopy.inviteLink, message: url})
  } catch (error) {
    const isClosed = error instanceof Error && error.name === 'AbortError'
    if (!isClosed) await clipboard.setText(url)
  }
  return sharingCopy.linkReady
}
