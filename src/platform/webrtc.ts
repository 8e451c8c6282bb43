import {NativeModules, UIManager} from 'react-native'
import type {GetWebRtcModule} from './types'

export const getWebRtcModule: GetWebRtcModule = async () => {
  // The package can be imported even where its native side is missing.
  if (!NativeModules.WebRTCModule) return null
  const webRtc = await import('react-native-webrtc')
  return {
    openMicrophone: () => webRtc.mediaDevices.getUserMedia({audio: true, video: false}),
    createConnection: () => new webRtc.RTCPeerConnection(),
    // The package names it everywhere, but drawing it where the system has none ends the app.
    ScreenCapturePickerView: UIManager.hasViewManagerConfig('ScreenCapturePickerView')
      ? webRtc.ScreenCapturePickerView
      : undefined,
  }
}
