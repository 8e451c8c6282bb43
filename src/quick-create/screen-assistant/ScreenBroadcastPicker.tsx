import {useEffect, useRef, useState} from 'react'
import {
  findNodeHandle,
  type HostComponent,
  type HostInstance,
  StyleSheet,
  UIManager,
  View,
} from 'react-native'
import {getWebRtcModule} from '@/platform/webrtc'

const VIEW_TYPE = 'ScreenCapturePickerView'

/** Opens the system's screen recording prompt each time `openRequest` increases. */
export function ScreenBroadcastPicker({openRequest}: {openRequest: number}) {
  const [Picker, setPicker] = useState<HostComponent<object> | null>(null)
  useEffect(() => {
    getWebRtcModule().then(
      webRtc => setPicker(() => (webRtc?.ScreenCapturePickerView as HostComponent<object>) ?? null),
      () => {},
    )
  }, [])

  const picker = useRef<HostInstance>(null)
  useEffect(() => {
    if (openRequest === 0 || !Picker) return
    const frame = requestAnimationFrame(() => {
      const handle = findNodeHandle(picker.current)
      const {Commands} = UIManager.getViewManagerConfig(VIEW_TYPE) as {
        Commands?: Record<string, number>
      }
      if (handle && Commands?.show !== undefined) {
        UIManager.dispatchViewManagerCommand(handle, Commands.show, [])
      }
    })
    return () => cancelAnimationFrame(frame)
  }, [openRequest, Picker])

  return <View style={styles.hidden}>{Picker && <Picker ref={picker} />}</View>
}

const styles = StyleSheet.create({
  hidden: {position: 'absolute', width: 1, height: 1, opacity: 0, pointerEvents: 'none'},
})
