/** The configuration that the app puts into the editor page's HTML. */

export const NOTE_COLLABORATION_BRIDGE_NAME = 'tandeoCollaboration'
export const NOTE_CALL_SUMMARY_NODE = 'callSummary'

export interface NoteCollaborationConfig {
  collaborationEnabled: boolean
  authSessionVersion: number
  noteId: string
  wsUrl: string
  accessToken: string | null
  fingerprint: string | null
  canEdit: boolean
  canSeedInitialContent: boolean
  /** The initial document as JSON. */
  initialContent: string
  initialText: string
  initialTitle: string
  user: {id: string; name: string; email: string | null; avatarUrl: string | null; color: string}
  /** Edits of this shared note that earlier pages couldn't send, each in base64. */
  unsentEdits: readonly string[]
}

export interface EditorSetup {
  /** Names of the enabled bridges. */
  bridges: readonly string[]
  configuration: {
    [NOTE_COLLABORATION_BRIDGE_NAME]: NoteCollaborationConfig
    [NOTE_CALL_SUMMARY_NODE]: {label: string}
    placeholder: {placeholder: string}
    /** Accessibility label of the editor. */
    core: {label: string}
    /** Accessibility label for the checkbox of an empty item. */
    taskList: {emptyItem: string}
  }
  isEditable: boolean
  /** Nonce of the Content Security Policy: the editor page only runs scripts that have it. */
  nonce: string
}

const LONE_SURROGATE = /[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g
const ESCAPED_SURROGATE = /%u([0-9A-F]{4})/g

/**
 * Percent-encodes text so that it can't close a script or a quoted string. `encodeURIComponent` throws on half a
 * surrogate pair, which a truncated emoji leaves, so those become "%uXXXX".
 */
export function encodeText(text: string): string {
  const encode = (part: string) => encodeURIComponent(part).replaceAll("'", '%27')
  const halves = text.match(LONE_SURROGATE) ?? []
  return text
    .split(LONE_SURROGATE)
    .map((part, index) => {
      const half = halves[index]
      return encode(part) + (half ? `%u${half.charCodeAt(0).toString(16).toUpperCase()}` : '')
    })
    .join('')
}

export const decodeText = (text: string): string =>
  text
    .split(ESCAPED_SURROGATE)
    .map((part, index) =>
      index % 2 ? String.fromCharCode(Number.parseInt(part, 16)) : decodeURIComponent(part),
    )
    .join('')

/** Returns a copy of the value with `change` applied to every string, at any depth. */
export function mapStringsDeep<Value>(value: Value, change: (text: string) => string): Value {
  if (typeof value === 'string') return change(value) as Value
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value))
    return value.map((inner: unknown) => mapStringsDeep(inner, change)) as Value
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [key, mapStringsDeep(inner, change)]),
  ) as Value
}
