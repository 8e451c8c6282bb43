import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {StyleSheet, View} from 'react-native'
import type {WebViewHandle} from '@/platform/types'
import {WebView} from '@/platform/webView'
import {noteEditorCopy} from '../copy'
import {useSheetKeyboardTarget} from './sheetKeyboardTarget'
import type {EditorPageView, EditorWebViewProps} from './types'

/** The sheet rises first: loading the page meanwhile would make it stumble. */
const MOUNT_DELAY_MS = 180

/** Shows the page inside the sheet that it belongs to. */
export const EditorWebView = ({page: {view}}: EditorWebViewProps) => (
  <View style={[styles.fill, {backgroundColor: view.background}]}>
    <LoadedPage key={view.pageKey} view={view} />
  </View>
)

function LoadedPage({view}: {view: EditorPageView}) {
  const page = useRef<WebViewHandle>(null)
  const [html, setHtml] = useState<string | null>(null)
  const onInput = useSheetKeyboardTarget()

  const prepare = useEffectEvent(() => view.prepare())
  const fail = useEffectEvent(view.onError)
  const end = useEffectEvent(view.onGone)
  useEffect(() => {
    let isCurrent = true
    const timer = setTimeout(() => {
      prepare().then(
        text => {
          if (isCurrent) setHtml(text)
        },
        (error: unknown) => {
          console.warn('The note editor could not be prepared', error)
          if (isCurrent) fail()
        },
      )
    }, MOUNT_DELAY_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
      end()
    }
  }, [])

  if (html === null) return null
  return (
    <WebView
      ref={page}
      title={noteEditorCopy.noteText}
      html={html}
      baseUrl={view.baseUrl}
      background={view.background}
      onLoadStart={view.onLoadStart}
      onMessage={text => view.onMessage(text, command => page.current?.send(command))}
      onError={view.onError}
      onInput={onInput}
    />
  )
}

const styles = StyleSheet.create({fill: {flex: 1}})
