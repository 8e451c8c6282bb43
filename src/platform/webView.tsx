import {useImperativeHandle, useRef} from 'react'
import {findNodeHandle} from 'react-native'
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
  onInput,
}: WebViewProps) {
  const view = useRef<NativeWebView<object>>(null)
  const hasLoaded = useRef(false)
  useImperativeHandle(ref, () => ({
    send: text =>
      view.current?.injectJavaScript(`window.__tandeoReceive(${JSON.stringify(text)}); true`),
  }))
  const tellInput = () => onInput?.(findNodeHandle(view.current) ?? null)

  return (
    <NativeWebView<object>
      ref={view}
      source={{html, baseUrl}}
      // The system itself would open an address that isn't on this list; the next line refuses it.
      originWhitelist={['*']}
      onShouldStartLoadWithRequest={() => !hasLoaded.current}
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
      textZoom={100}
      style={{flex: 1, backgroundColor: background}}
      containerStyle={{backgroundColor: background}}
      onLoadStart={onLoadStart}
      onMessage={({nativeEvent}) => onMessage(nativeEvent.data)}
      onError={onError}
      onHttpError={onError}
      onRenderProcessGone={onError}
      onContentProcessDidTerminate={onError}
      onFocus={tellInput}
      onBlur={() => onInput?.(null)}
      onTouchStart={tellInput}
    />
  )
}
