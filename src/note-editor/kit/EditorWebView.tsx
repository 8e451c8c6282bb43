import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import type {WebViewHandle} from '@/platform/types'
import {WebView} from '@/platform/webView'
import {useColors} from '@/ui/theme/ThemeProvider'
import {noteEditorCopy} from '../copy'
import {useSheetKeyboardTarget} from './sheetKeyboardTarget'
import type {EditorPage, EditorPageView} from './types'

/** Loading the editor page during the sheet's opening animation would make the animation stutter. */
const MOUNT_DELAY_MS = 180
/** The spinner appears after this delay. For a note that opens sooner it would only flicker. */
const SLOW_MS = 500

/** An editor page that crashes again within this time is not reloaded, because it would keep crashing. */
const CRASH_LOOP_MS = 60_000

/** Renders the editor page inside the note sheet. */
export function EditorWebView({page}: {page: EditorPage}) {
  const {view} = page
  const {reloadCount, isTerminated, end} = useReloadAfterCrash(view.onError)
  return (
    <View style={[styles.fill, {backgroundColor: view.background}]}>
      {!isTerminated && (
        <LoadedPage key={`${view.pageKey}:${reloadCount}`} view={view} onEnded={end} />
      )}
      {page.content === undefined && !page.hasFailed && <SlowLoadingIndicator />}
    </View>
  )
}

/** Reloads an editor page that the system has terminated, as soon as the app is in the foreground. */
function useReloadAfterCrash(giveUp: () => void) {
  const [reloadCount, setReloadCount] = useState(0)
  const [isTerminated, setTerminated] = useState(false)
  const lastReloadAt = useRef(-Infinity)
  useEffect(() => {
    if (!isTerminated) return
    const reload = () => {
      if (appState.get() !== 'active') return
      lastReloadAt.current = systemClock.now()
      setReloadCount(count => count + 1)
      setTerminated(false)
    }
    reload()
    return appState.subscribe(reload)
  }, [isTerminated])
  const end = () => {
    if (systemClock.now() - lastReloadAt.current < CRASH_LOOP_MS) giveUp()
    else setTerminated(true)
  }
  return {reloadCount, isTerminated, end}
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
