import {act, renderHook, waitFor} from '@testing-library/react-native'
import {useChatHistory} from './useChatHistory'

const pages: ({items: {id: string}[]; nextCursor: string | null} | null)[] = []
const mockLoad = async () => {
  const page = pages.shift()
  if (!page) throw new TypeError('Failed to fetch')
  return page
}
jest.mock('@/data/context', () => ({
  useDataSelector: (read: (data: object) => unknown) => read({loadAiChatSessions: mockLoad}),
}))

test('loading older conversations can be retried after a network error', async () => {
  pages.push({items: [{id: 'new'}], nextCursor: 'older'}, null, {
    items: [{id: 'old'}],
    nextCursor: null,
  })
  const {result} = await renderHook(() => useChatHistory(true))
  await waitFor(() => expect(result.current.hasMore).toBe(true))
  await act(() => result.current.loadMore())
  expect(result.current).toMatchObject({hasMore: true, isLoading: false})
  await act(() => result.current.loadMore())
  expect(result.current.sessions.map(({id}) => id)).toEqual(['new', 'old'])
  expect(result.current.hasMore).toBe(false)
})
