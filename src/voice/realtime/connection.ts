import type {RequestFunction} from '@/auth/api/request'
import type {Clock, PeerConnection, SoundStream} from '@/platform/types'
import {withNoConnectionError} from './token'

const ICE_GATHERING_TIMEOUT_MS = 3000

/** Waits until the connection knows all ways to this device, or has looked for them long enough. */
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

/** The offer holds every way to this device: the service hears of none later on. */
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

/** Gives the speech service's answer. The token is the service's own and not the session's. */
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
