/*
 * Checks that pasted recordings get IDs that are unique in the note and within the pasted content.
 */
import {Fragment, Slice} from '@tiptap/pm/model'
import {noteSchema} from './extensions'
import {assignNewAudioIds} from './pasting'

const recording = (id: string | null) => noteSchema.node('audioBlock', {id, audioUrl: `/media/1`})
const quote = (id: string) => noteSchema.node('blockquote', null, [recording(id)])

test('a recording pasted into the same note gets a new ID, also inside a quote', () => {
  const note = noteSchema.node('doc', null, [recording('a'), quote('b')])
  const copied = Fragment.from([recording('a'), quote('a'), recording('c'), recording(null)])
  const pasted = assignNewAudioIds(new Slice(copied, 0, 0), note)
  const ids: unknown[] = []
  pasted.content.descendants(({type, attrs}) => {
    if (type.name === 'audioBlock') ids.push(attrs.id)
  })
  // The quoted `a` finds both `a` and the just assigned `a-copy` taken, so it gets the suffix
  // twice. A free ID and `null` stay.
  expect(ids).toEqual(['a-copy', 'a-copy-copy', 'c', null])
})
