import type {GetWebRtcModule, PeerConnection} from './types'

/** Browsers play a remote track only through an audio element. */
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
