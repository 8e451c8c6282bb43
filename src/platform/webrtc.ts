import {NativeModules, UIManager} from 'react-native'
import type {GetWebRtcModule} from './types'

export const getWebRtcModule: GetWebRtcModule = async () => {
  // The package can be imported even when the build lacks its native module.
  if (!NativeModules.WebRTCModule) return null
  const webRtc = await import('react-native-webrtc')
  return {
    openMicrophone: () => webRtc.mediaDevices.getUserMedia({audio: true, video: false}),
    createConnection: () => new webRtc.RTCPeerConnection(),
    // The package always exports this component, but rendering it without native support crashes the app.
    ScreenCapturePickerView: UIManager.hasViewManagerConfig('ScreenCapturePickerView')
      ? webRtc.ScreenCapturePickerView
      : undefined,
  }
}
