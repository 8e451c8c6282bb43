/*
 * Drives the wait between a press on save and the end of speech, using a form whose title is React
 * state and a voice turn that the test ends by hand. The session state stays 'recording', so
 * `save` starts the turn and leaves a wish. `hear` then resolves the turn, and the list of saved
 * titles shows whether the wish was carried out.
 */
import {act, renderHook} from '@testing-library/react-native'
import {useState} from 'react'
import {useSaveWhenHeard} from './useSaveWhenHeard'

/** Saving is pressed while somebody says a title. `hear` ends that, and answers what was saved. */
async function saveWhileSpeaking() {
  const saved: string[] = []
  let end = (_title: string | null) => {}
  const {result, rerender} = await renderHook(
    ({opening}: {opening: number}) => {
      const [title, setTitle] = useState('')
      // `save` closes over the title of its own render, so one kept from an earlier render would
      // push ''.
      const editor = {opening, isSaving: false, save: () => void saved.push(title)}
      const turn = () =>
        new Promise<boolean>(resolve => {
          end = heard => {
            if (heard) setTitle(heard)
            resolve(heard !== null)
          }
        })
      return useSaveWhenHeard(editor, {state: 'recording'}, turn)
    },
    {initialProps: {opening: 1}},
  )
  await act(() => result.current.save())
  expect([saved, result.current.isSaving]).toEqual([[], true])
  return {
    openAnother: () => rerender({opening: 2}),
    hear: async (title: string | null) => {
      await act(async () => end(title))
      expect(result.current.isSaving).toBe(false)
      return saved
    },
  }
}

test('what is said when saving is pressed is saved, too', async () => {
  const {hear} = await saveWhileSpeaking()
  expect(await hear('Milk')).toEqual(['Milk'])
})

test('what is not understood leaves the form open', async () => {
  const {hear} = await saveWhileSpeaking()
  expect(await hear(null)).toEqual([])
})

test('another form that was opened meanwhile isn’t saved', async () => {
  const {hear, openAnother} = await saveWhileSpeaking()
  // The wish belongs to opening 1, so under opening 2 it no longer counts as waiting or heard.
  await openAnother()
  expect(await hear('Milk')).toEqual([])
})
