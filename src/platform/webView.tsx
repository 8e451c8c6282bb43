import {useImperativeHandle, useRef} from 'react'
import {findNodeHandle, useWindowDimensions} from 'react-native'
import {WebView as NativeWebView} from 'react-native-webview'
import type {WebViewProps} from './types'

export function WebView({
  ref,
  html,
  baseUrl,
  background,
  onLoadStart,
  onMessage,
  onError,
  onEnded,
  onInput,
}: WebViewProps) {
  const {fontScale} = useWindowDimensions()
  const view = useRef<NativeWebView<object>>(null)
  const hasLoaded = useRef(false)
  const isReplaced = useRef(false)
  /** The native view's ID. The package's ref isn't a view, so the ID is only known from events. */
  const node = useRef<number | null>(null)
  const reportFocus = () => onInput?.(node.current)
  useImperativeHandle(ref, () => ({
    send(text, takesFocus) {
      // Never send anything to a page that has replaced ours.
      if (isReplaced.current) return
      if (takesFocus) {
        view.current?.requestFocus()
        reportFocus()
      }
      view.current?.injectJavaScript(`window.__tandeoReceive(${JSON.stringify(text)}); true`)
    },
  }))
  /**
   * Android opens a URL anyway when the app is too busy to refuse it in time. Any second load is therefore
   * an error.
   */
  function startLoad() {
    if (!hasLoaded.current) return onLoadStart()
    isReplaced.current = true
    onError()
  }

  return (
    <NativeWebView<object>
      ref={view}
      source={{html, baseUrl}}
      // All URLs are on the list, because Android would open any other in a browser. The next line refuses
      // them.
      originWhitelist={['*']}
      // Android calls this only for navigation away from our page.
      onShouldStartLoadWithRequest={() => false}
      onLoadEnd={() => void (hasLoaded.current = true)}
      setSupportMultipleWindows={false}
      scrollEnabled={false}
      bounces={false}
      overScrollMode="never"
      nestedScrollEnabled
      hideKeyboardAccessoryView
      keyboardDisplayRequiresUserAction={false}
      mediaPlaybackRequiresUserAction={false}
      allowsInlineMediaPlayback
      textZoom={Math.round(100 * fontScale)}
      style={{flex: 1, backgroundColor: background}}
      containerStyle={{backgroundColor: background}}
      onLoadStart={startLoad}
      onMessage={({nativeEvent}) => {
        if (!isReplaced.current) onMessage(nativeEvent.data)
      }}
      onError={onError}
      onHttpError={onError}
      onRenderProcessGone={onEnded}
      onContentProcessDidTerminate={onEnded}
      onLayout={({currentTarget}) => void (node.current = findNodeHandle(currentTarget) ?? null)}
      onFocus={reportFocus}
      onBlur={() => onInput?.(null)}
      onTouchStart={reportFocus}
    />
  )
}
