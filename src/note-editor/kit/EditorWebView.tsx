import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import type {WebViewHandle} from '@/platform/types'
import {WebView} from '@/platform/webView'
import {useColors} from '@/ui/theme/ThemeProvider'
import {noteEditorCopy} from '../copy'
import {useSheetKeyboardTarget} from './sheetKeyboardTarget'
import type {EditorPageView, EditorWebViewProps} from './types'

/** The sheet rises first: loading the page meanwhile would make it stumble. */
const MOUNT_DELAY_MS = 180
/** A note that opens sooner would only flicker. */
const SLOW_MS = 500

/** Shows the page inside the sheet that it belongs to. */
export const EditorWebView = ({page}: EditorWebViewProps) => (
  <View style={[styles.fill, {backgroundColor: page.view.background}]}>
    <LoadedPage key={page.view.pageKey} view={page.view} />
    {page.content === undefined && !page.hasFailed && <OpeningMark />}
  </View>
)

function OpeningMark() {
  const {muted} = useColors()
  const [isSlow, setSlow] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setSlow(true), SLOW_MS)
    return () => clearTimeout(timer)
  }, [])
  if (!isSlow) return null
  return (
    <View role="status" aria-label={noteEditorCopy.opening} style={styles.opening}>
      <ActivityIndicator color={muted} />
    </View>
  )
}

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
      onMessage={text => view.onMessage(text, (...command) => page.current?.send(...command))}
      onError={view.onError}
      onInput={onInput}
    />
  )
}

const styles = StyleSheet.create({
  fill: {flex: 1},
  opening: {position: 'absolute', top: 48, left: 0, right: 0, pointerEvents: 'none'},
})
