import {useEffect, useEffectEvent, useImperativeHandle, useRef} from 'react'
import type {WebViewProps} from './types'

/** The frame has an origin of its own, so its page can read nothing that the app has stored. */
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
      // What has taken the page's place gets nothing.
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

  // Whoever drags a sheet over the frame would otherwise lose the pointer to it.
  useEffect(() => {
    const letThrough = (isOpen: boolean) => () => {
      if (frame.current) frame.current.style.pointerEvents = isOpen ? '' : 'none'
    }
    const [close, open] = [letThrough(false), letThrough(true)]
    window.addEventListener('pointerdown', close, true)
    window.addEventListener('pointerup', open, true)
    window.addEventListener('pointercancel', open, true)
    return () => {
      window.removeEventListener('pointerdown', close, true)
      window.removeEventListener('pointerup', open, true)
      window.removeEventListener('pointercancel', open, true)
    }
  }, [])

  return (
    <iframe
      ref={frame}
      title={title}
      // Without it, a dialog that gives the focus back here takes the page out of the keyboard's reach.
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
