import {act, renderHook} from '@testing-library/react-native'
import {useState} from 'react'
import {useFlushSpeech} from './useFlushSpeech'

/** Saving is pressed while somebody says a title. `hear` ends that, and answers what was saved. */
async function saveWhileSpeaking() {
  const saved: string[] = []
  let end = (_title: string | null) => {}
  const {result, rerender} = await renderHook(
    ({opening}: {opening: number}) => {
      const [title, setTitle] = useState('')
      const hearOut = () =>
        new Promise<boolean>(resolve => {
          end = heard => {
            if (heard) setTitle(heard)
            resolve(heard !== null)
          }
        })
      return useFlushSpeech(opening, hearOut, () => void saved.push(title))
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

test('what is said when saving is pressed is saved, too', async () => {
  const {hear} = await saveWhileSpeaking()
  expect(await hear('Milk')).toEqual(['Milk'])
})

test('what is not understood leaves the form open', async () => {
  const {hear} = await saveWhileSpeaking()
  expect(await hear(null)).toEqual([])
})

test('another form that was opened meanwhile isn’t saved, nor the first one when it is there again', async () => {
  const {hear, open} = await saveWhileSpeaking()
  await open(2)
  expect(await hear('Milk')).toEqual([])
  await open(1)
  expect(await hear('Bread')).toEqual([])
})

test('a question that was sent once isn’t sent again when its conversation is opened again', async () => {
  const {hear, open} = await saveWhileSpeaking()
  await hear('Milk')
  await open(2)
  await open(1)
  expect(await hear(null)).toEqual(['Milk'])
})
