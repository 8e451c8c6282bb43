import {act, render} from '@testing-library/react-native'
import {CreateFlowsProvider, useCreateFlows} from '@/onboarding/CreateFlowsProvider'
import {useDayPlanOpenRequests} from './useDayPlanOpenRequests'

async function startApp() {
  const opened = jest.fn()
  let ask = () => {}
  const Asker = () => {
    ask = useCreateFlows().openDayPlan
    return null
  }
  const Today = () => {
    useDayPlanOpenRequests(opened)
    return null
  }
  const draw = (isTodayMounted: boolean) => (
    <CreateFlowsProvider>
      <Asker />
      {isTodayMounted && <Today />}
    </CreateFlowsProvider>
  )
  const app = await render(draw(false))
  return {
    opened,
    ask: () => act(() => ask()),
    showToday: (isMounted: boolean) => app.rerender(draw(isMounted)),
  }
}

test('each request opens the day plan once, even if the screen is remounted', async () => {
  const app = await startApp()
  await app.showToday(true)
  expect(app.opened).toHaveBeenCalledTimes(0)
  await app.showToday(false)
  await app.ask()
  await app.showToday(true)
  expect(app.opened).toHaveBeenCalledTimes(1)
  await app.showToday(false)
  await app.showToday(true)
  expect(app.opened).toHaveBeenCalledTimes(1)
  await app.ask()
  expect(app.opened).toHaveBeenCalledTimes(2)

  const next = await startApp()
  await next.ask()
  await next.showToday(true)
  expect(next.opened).toHaveBeenCalledTimes(1)
})
