import type {RequestFunction} from '@/auth/api/request'
import type {Clock, PeerConnection, SoundStream} from '@/platform/types'
import {withNoConnectionError} from './token'

const ICE_GATHERING_TIMEOUT_MS = 3000

/** Waits until all ICE candidates are gathered, or until the timeout. */
export const waitForIceGatheringComplete = (
  connection: Pick<PeerConnection, 'iceGatheringState' | 'addEventListener'>,
  clock: Clock,
) =>
  new Promise<void>(resolve => {
    const timer = clock.setTimeout(resolve, ICE_GATHERING_TIMEOUT_MS)
    const check = () => {
      if (connection.iceGatheringState !== 'complete') return
      clock.clearTimeout(timer)
      resolve()
    }
    connection.addEventListener('icegatheringstatechange', check)
    check()
  })

/** Creates an SDP offer with all ICE candidates, because the service accepts none later. */
export async function createOffer(connection: PeerConnection, clock: Clock): Promise<string> {
  await connection.setLocalDescription(await connection.createOffer())
  await waitForIceGatheringComplete(connection, clock)
  const sdp = connection.localDescription?.sdp
  if (!sdp) throw new Error('Missing local SDP')
  return sdp
}

interface Offer {
  speechUrl: string
  token: string
  sdp: string
  signal: AbortSignal
}

/**
 * Returns the speech service's SDP answer. `token` belongs to the speech service, not to the user's
 * session.
 */
export async function sendOffer(
  request: RequestFunction,
  {speechUrl, token, sdp, signal}: Offer,
): Promise<string> {
  const response = await withNoConnectionError(
    request(`${speechUrl}/v1/realtime/calls?model=gpt-realtime`, {
      method: 'POST',
      headers: {Authorization: `Bearer ${token}`, 'Content-Type': 'application/sdp'},
      body: sdp,
      signal,
    }),
  )
  if (response.ok) return response.text()
  const reason = await response.text().catch(() => '')
  throw new Error(`Realtime WebRTC call failed: ${response.status} ${reason}`.trimEnd())
}

export function closeStream(stream: SoundStream) {
  stream.getTracks().forEach(track => track.stop())
  stream.release?.()
}
