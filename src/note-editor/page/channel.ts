import type {NoteEditorCommand, NoteEditorMessages} from '../kit/messages'

declare global {
  interface Window {
    /** The way to the app. A phone's web view brings it along; so do the scripts that the app injects use it. */
    ReactNativeWebView?: {postMessage: (text: string) => void}
    /** Called by the phone with each command. */
    __tandeoReceive?: (text: string) => void
  }
}

const app = window.parent

// In a browser the page stands in a frame of the app.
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
