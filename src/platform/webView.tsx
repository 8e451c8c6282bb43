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
  /** The package's ref is no view and has no number: only an event knows the view. */
  const node = useRef<number | null>(null)
  const tellInput = () => onInput?.(node.current)
  useImperativeHandle(ref, () => ({
    send(text, takesFocus) {
      // What has taken the page's place gets nothing.
      if (isReplaced.current) return
      if (takesFocus) {
        view.current?.requestFocus()
        tellInput()
      }
      view.current?.injectJavaScript(`window.__tandeoReceive(${JSON.stringify(text)}); true`)
    },
  }))
  /** Android opens an address after all when the app is too busy to refuse it in time. */
  function startLoad() {
    if (!hasLoaded.current) return onLoadStart()
    isReplaced.current = true
    onError()
  }

  return (
    <NativeWebView<object>
      ref={view}
      source={{html, baseUrl}}
      // The system itself would open an address that isn't on this list; the next line refuses it.
      originWhitelist={['*']}
      // Android doesn't ask about the page itself, only about what would take its place.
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
      onFocus={tellInput}
      onBlur={() => onInput?.(null)}
      onTouchStart={tellInput}
    />
  )
}
