import type {GetWebRtcModule, PeerConnection} from './types'

/** A page hears a connection's voices only through an element of its own. */
function play({streams: [stream]}: RTCTrackEvent) {
  const player = new Audio()
  player.srcObject = stream ?? null
  player.play().catch(() => {})
}

export const getWebRtcModule: GetWebRtcModule = async () => {
  if (!('RTCPeerConnection' in globalThis)) return null
  return {
    openMicrophone: () => navigator.mediaDevices.getUserMedia({audio: true}),
    createConnection() {
      const connection = new RTCPeerConnection()
      connection.addEventListener('track', play)
      return connection as PeerConnection
    },
  }
}
