import {useEffect, useEffectEvent, useImperativeHandle, useRef} from 'react'
import type {WebViewProps} from './types'

/** The sandboxed iframe has an opaque origin, so its page can't read the app's storage. */
export function WebView({
  ref,
  title,
  html,
  background,
  onLoadStart,
  onMessage,
  onError,
}: WebViewProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const loads = useRef(0)
  useImperativeHandle(ref, () => ({
    send(text) {
      // Never send anything to a page that has replaced ours.
      if (loads.current < 2) frame.current?.contentWindow?.postMessage(text, '*')
    },
  }))

  const start = useEffectEvent(onLoadStart)
  const receive = useEffectEvent(({source, data}: MessageEvent<unknown>) => {
    if (source === frame.current?.contentWindow && typeof data === 'string') onMessage(data)
  })
  useEffect(() => {
    start()
    window.addEventListener('message', receive)
    return () => window.removeEventListener('message', receive)
  }, [])

  // Ignores the pointer while it is pressed outside the iframe, which would otherwise capture it when a
  // sheet is dragged across.
  useEffect(() => {
    const setInteractive = (isOpen: boolean) => () => {
      if (frame.current) frame.current.style.pointerEvents = isOpen ? '' : 'none'
    }
    const [disable, enable] = [setInteractive(false), setInteractive(true)]
    window.addEventListener('pointerdown', disable, true)
    window.addEventListener('pointerup', enable, true)
    window.addEventListener('pointercancel', enable, true)
    return () => {
      window.removeEventListener('pointerdown', disable, true)
      window.removeEventListener('pointerup', enable, true)
      window.removeEventListener('pointercancel', enable, true)
    }
  }, [])

  return (
    <iframe
      ref={frame}
      title={title}
      // Without a tabIndex, the page can't be reached with the keyboard after a dialog returns the focus to
      // the iframe.
      tabIndex={0}
      srcDoc={html}
      onLoad={() => {
        loads.current += 1
        if (loads.current > 1) onError()
      }}
      sandbox="allow-scripts"
      style={{flex: 1, width: '100%', height: '100%', border: 0, background}}
    />
  )
}
