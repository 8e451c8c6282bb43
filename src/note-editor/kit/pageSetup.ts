import type {AuthContextValue} from '@/auth/types'
import {getApiLocale} from '@/i18n/locale'
import {getNativeClientContextHeaders} from '@/auth/api/clientHeaders'
import {systemCopy} from '@/i18n/systemCopy'
import type {ThemePalette} from '@/ui/theme/palettes'
import {buildNoteAudioThemeCss, NOTE_AUDIO_RUNTIME_CSS} from '../audio/playerStyle'
import {buildNoteAudioRuntimeJs, setCanUseAIScript} from '../audio/runtimeScripts'
import {noteEditorCopy} from '../copy'
import {
  type EditorBridge,
  NOTE_COLLABORATION_BRIDGE_EXTENSIONS,
  NOTE_EDITOR_BRIDGE_EXTENSIONS,
  NoteCollaborationBridge,
} from './bridges'
import {createNoteImagePickerRuntimeJS} from './imagePickerScripts'
import type {NoteCollaborationSession} from './messages'
import {getPeerColor} from './peerColor'
import {encodeText, type EditorSetup, mapStringsDeep, type NoteCollaborationConfig} from './setup'
import {getNoteCollaborationSocketUrl} from './socketUrl'
import {buildNoteEditorThemeCss} from './themeCss'
import type {EditorHandle, EditorPageOptions} from './types'

/** The parts of the session that the editor page needs. */
type PageAuth = Pick<
  AuthContextValue,
  'apiUrl' | 'accessToken' | 'authSessionVersion' | 'fingerprint' | 'user'
>

type PageNote = Pick<EditorPageOptions, 'noteId' | 'isCollaborative' | 'canEdit' | 'start'>

const getBridges = (isCollaborative: boolean): readonly EditorBridge[] =>
  isCollaborative
    ? NOTE_COLLABORATION_BRIDGE_EXTENSIONS
    : [...NOTE_EDITOR_BRIDGE_EXTENSIONS, NoteCollaborationBridge]

function buildCollaborationConfig(
  {noteId, isCollaborative, canEdit, start}: PageNote,
  {apiUrl, accessToken, authSessionVersion, fingerprint, user}: PageAuth,
  unsentEdits: readonly string[],
): NoteCollaborationConfig {
  return {
    collaborationEnabled: isCollaborative,
    authSessionVersion,
    noteId,
    wsUrl: getNoteCollaborationSocketUrl(apiUrl),
    accessToken,
    fingerprint: fingerprint || null,
    canEdit,
    canSeedInitialContent: canEdit,
    initialContent: JSON.stringify(start.content),
    initialText: start.text,
    initialTitle: start.title,
    user: {
      id: user?.id ?? '',
      name: user?.name || user?.email || noteEditorCopy.user,
      email: user?.email || null,
      avatarUrl: user?.avatarUrl || null,
      color: getPeerColor(user?.id || noteId),
    },
    unsentEdits,
  }
}

export const buildEditorSetup = (
  note: PageNote,
  auth: PageAuth,
  unsentEdits: readonly string[],
  nonce: string,
): EditorSetup => ({
  bridges: getBridges(note.isCollaborative).map(({name}) => name),
  configuration: mapStringsDeep(
    {
      tandeoCollaboration: buildCollaborationConfig(note, auth, unsentEdits),
      callSummary: {label: systemCopy.callSummaryBrief},
      placeholder: {placeholder: noteEditorCopy.placeholder},
      core: {label: noteEditorCopy.noteText},
      taskList: {emptyItem: noteEditorCopy.emptyItem},
    },
    encodeText,
  ),
  isEditable: note.canEdit,
  nonce,
})

const buildCollaborationSession = (
  canEdit: boolean,
  {accessToken, authSessionVersion, fingerprint}: PageAuth,
): NoteCollaborationSession => ({
  authSessionVersion,
  accessToken,
  fingerprint: fingerprint || null,
  canEdit,
  canSeedInitialContent: canEdit,
})

/** Space below the text, so that the keyboard doesn't cover the last line. */
const scrollInsetCss = (inset: number) =>
  `.ProseMirror { padding-bottom: ${inset}px !important; scroll-padding-bottom: ${inset}px !important; }`

interface PageLook {
  palette: ThemePalette
  scrollInset: number
}

/** Returns the styles that the editor page needs from its first frame, each with its tag. */
export const buildPageStyles = (
  isCollaborative: boolean,
  {palette, scrollInset}: PageLook,
): [tag: string, css: string][] => [
  ...getBridges(isCollaborative).flatMap(({name, css}): [string, string][] =>
    css ? [[name, css]] : [],
  ),
  ['tandeo-note-editor-scroll-inset', scrollInsetCss(scrollInset)],
  ['tandeo-note-editor-theme', buildNoteEditorThemeCss(palette)],
  ['tandeo-note-audio-theme', buildNoteAudioThemeCss(palette)],
  ['tandeo-note-audio-block', NOTE_AUDIO_RUNTIME_CSS],
]

/**
 * Sends the current permissions, styles and scripts to a running editor page. Resending unchanged values has no effect.
 */
export function updatePage(
  editor: EditorHandle,
  {isCollaborative, canEdit}: Pick<PageNote, 'isCollaborative' | 'canEdit'>,
  auth: PageAuth,
  look: PageLook,
) {
  if (isCollaborative) editor.setCollaborationSession(buildCollaborationSession(canEdit, auth))
  else editor.setEditable(canEdit)
  for (const [tag, css] of buildPageStyles(isCollaborative, look)) editor.injectCSS(css, tag)
  editor.injectJS(buildNoteAudioRuntimeJs())
  editor.injectJS(setCanUseAIScript(canEdit))
  editor.injectJS(
    createNoteImagePickerRuntimeJS({
      apiUrl: auth.apiUrl,
      accessToken: auth.accessToken,
      authSessionVersion: auth.authSessionVersion,
      clientContextHeaders: getNativeClientContextHeaders(auth.fingerprint),
      fingerprint: auth.fingerprint || null,
      locale: getApiLocale(),
    }),
  )
}
