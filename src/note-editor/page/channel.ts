import type {NoteEditorCommand, NoteEditorMessages} from '../kit/messages'

declare global {
  interface Window {
    /**
     * Sends messages to the app, also from injected scripts. The web view of a phone defines it; in a browser this file
     * does.
     */
    ReactNativeWebView?: {postMessage: (text: string) => void}
    /** The app on a phone calls this with each command. */
    __tandeoReceive?: (text: string) => void
  }
}

const app = window.parent

// In a browser the editor page is an iframe inside the app.
if (!window.ReactNativeWebView && app !== window)
  window.ReactNativeWebView = {postMessage: text => app.postMessage(text, '*')}

export function postToApp<Type extends keyof NoteEditorMessages>(
  type: Type,
  ...[payload]: NoteEditorMessages[Type] extends undefined ? [] : [NoteEditorMessages[Type]]
) {
  window.ReactNativeWebView?.postMessage(JSON.stringify({type, payload}))
}

export function onAppCommand(handle: (command: NoteEditorCommand) => void) {
  const read = (text: string) => handle(JSON.parse(text) as NoteEditorCommand)
  window.__tandeoReceive = read
  window.addEventListener('message', ({source, data}) => {
    if (source === app && app !== window && typeof data === 'string') read(data)
  })
}
