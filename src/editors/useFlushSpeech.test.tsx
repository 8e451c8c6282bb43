import {act, renderHook} from '@testing-library/react-native'
import {useState} from 'react'
import {useFlushSpeech} from './useFlushSpeech'

/** Presses "Save" during dictation. `hear` ends the speech processing and returns the saved titles. */
async function saveWhileSpeaking() {
  const saved: string[] = []
  let end = (_title: string | null) => {}
  const {result, rerender} = await renderHook(
    ({opening}: {opening: number}) => {
      const [title, setTitle] = useState('')
      const flushSpeech = () =>
        new Promise<boolean>(resolve => {
          end = heard => {
            if (heard) setTitle(heard)
            resolve(heard !== null)
          }
        })
      return useFlushSpeech(opening, flushSpeech, () => void saved.push(title))
    },
    {initialProps: {opening: 1}},
  )
  await act(() => result.current.runAfterSpeech())
  expect([saved, result.current.isWaiting]).toEqual([[], true])
  return {
    open: (opening: number) => rerender({opening}),
    hear: async (title: string | null) => {
      await act(async () => end(title))
      expect(result.current.isWaiting).toBe(false)
      return saved
    },
  }
}

test('speech that is still being processed when saving is included', async () => {
  const {hear} = await saveWhileSpeaking()
  expect(await hear('Milk')).toEqual(['Milk'])
})

test('if speech can’t be processed, the form isn’t saved', async () => {
  const {hear} = await saveWhileSpeaking()
  expect(await hear(null)).toEqual([])
})

test('opening another form in the meantime cancels the save, even if the first form is opened again', async () => {
  const {hear, open} = await saveWhileSpeaking()
  await open(2)
  expect(await hear('Milk')).toEqual([])
  await open(1)
  expect(await hear('Bread')).toEqual([])
})

test('a completed action isn’t repeated when the form is opened again', async () => {
  const {hear, open} = await saveWhileSpeaking()
  await hear('Milk')
  await open(2)
  await open(1)
  expect(await hear(null)).toEqual(['Milk'])
})
