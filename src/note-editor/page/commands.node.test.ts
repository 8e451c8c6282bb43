import type {NoteAudioBlockAttributes, NoteEditorCommand} from '../kit/messages'
import {createAudioBlockNodes} from './audioBlock'
import {createCollaborationStorage, handleCollaborationCommand} from './collaborationBridge'

const insert = (attributes: NoteAudioBlockAttributes) =>
  createAudioBlockNodes(attributes).map(({type, attrs, content}) => [
    type,
    attrs?.transcript ?? content?.[0]?.text ?? '',
  ])

test.each<[string, NoteAudioBlockAttributes, string[][]]>([
  [
    'an empty transcript',
    {transcript: ' '},
    [
      ['audioBlock', ' '],
      ['paragraph', ''],
    ],
  ],
  [
    'a transcript of a recording',
    {transcript: ' Buy a boat '},
    [
      ['audioBlock', ''],
      ['paragraph', 'Buy a boat'],
      ['paragraph', ''],
    ],
  ],
  [
    'a transcript of an uploaded file',
    {transcript: 'Buy', transcriptText: 'Buy a boat', source: 'upload'},
    [
      ['audioBlock', 'Buy'],
      ['paragraph', 'Buy a boat'],
      ['paragraph', ''],
    ],
  ],
])('an audio block with %s', (_situation, attributes, expected) => {
  expect(insert(attributes)).toEqual(expected)
})

describe('collaboration commands', () => {
  const session = {
    authSessionVersion: 1,
    accessToken: 't',
    fingerprint: 'f',
    canEdit: true,
    canSeedInitialContent: true,
  }

  function openPage() {
    const log: string[] = []
    const storage = createCollaborationStorage()
    const editor = {
      isEditable: true,
      setEditable(isEditable: boolean, tells: boolean) {
        editor.isEditable = isEditable
        log.push(`editable: ${isEditable}${tells ? ', told' : ''}`)
      },
      commands: {focus: () => log.push('focus'), undo: () => log.push('undo')},
    }
    const run = (type: string, payload?: unknown) =>
      handleCollaborationCommand(editor as never, storage, {type, payload} as NoteEditorCommand)
    return {log, storage, run}
  }

  test('a session update is applied, an incomplete one is ignored', () => {
    const {log, storage, run} = openPage()
    storage.onSessionChange = ({accessToken}) => log.push(`token ${accessToken}`)
    expect(run('tandeo-collaboration-set-session', {...session, canEdit: false})).toBe(true)
    expect(run('tandeo-collaboration-set-session', {...session, canSeedInitialContent: null})).toBe(
      true,
    )
    expect(run('tandeo-collaboration-set-session')).toBe(true)
    expect(log).toEqual(['token t', 'editable: false'])
  })

  test('a title is pending until the page has joined, and ignored without edit permission', () => {
    const {storage, run} = openPage()
    const titles: string[] = []
    run('tandeo-collaboration-set-title', 'Boat')
    run('tandeo-collaboration-set-title', 7)
    expect(storage.pendingTitle).toBe('Boat')
    storage.meta = {set: (_key, title) => titles.push(title)}
    run('tandeo-collaboration-set-title', 'New boat')
    run('tandeo-collaboration-set-session', {...session, canEdit: false})
    run('tandeo-collaboration-set-title', 'My boat')
    expect(titles).toEqual(['New boat'])
  })

  test('undo focuses the editor first, and other commands are not handled', () => {
    const {log, run} = openPage()
    expect(run('tandeo-collaboration-undo')).toBe(true)
    expect(run('set-link', '')).toBe(false)
    expect(log).toEqual(['focus', 'undo'])
  })
})
