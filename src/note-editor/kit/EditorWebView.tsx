import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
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

/** A page that ends again so soon would go on doing so. */
const CRASH_LOOP_MS = 60_000

/** Shows the page inside the sheet that it belongs to. */
export function EditorWebView({page}: EditorWebViewProps) {
  const {view} = page
  const {lives, isOver, end} = useReloadAfterCrash(view.onError)
  return (
    <View style={[styles.fill, {backgroundColor: view.background}]}>
      {!isOver && <LoadedPage key={`${view.pageKey}:${lives}`} view={view} onEnded={end} />}
      {page.content === undefined && !page.hasFailed && <SlowLoadingIndicator />}
    </View>
  )
}

/** A page that the system has ended begins anew with what it reported last, as soon as somebody looks. */
function useReloadAfterCrash(giveUp: () => void) {
  const [lives, setLives] = useState(0)
  const [isOver, setOver] = useState(false)
  const begun = useRef(-Infinity)
  useEffect(() => {
    if (!isOver) return
    const beginAnew = () => {
      if (appState.get() !== 'active') return
      begun.current = systemClock.now()
      setLives(count => count + 1)
      setOver(false)
    }
    beginAnew()
    return appState.subscribe(beginAnew)
  }, [isOver])
  const end = () => {
    if (systemClock.now() - begun.current < CRASH_LOOP_MS) giveUp()
    else setOver(true)
  }
  return {lives, isOver, end}
}

function SlowLoadingIndicator() {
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

function LoadedPage({view, onEnded}: {view: EditorPageView; onEnded: () => void}) {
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
      onEnded={onEnded}
      onInput={onInput}
    />
  )
}

const styles = StyleSheet.create({
  fill: {flex: 1},
  opening: {position: 'absolute', top: 48, left: 0, right: 0, pointerEvents: 'none'},
})
