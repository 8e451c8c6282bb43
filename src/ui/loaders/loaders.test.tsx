import {render, screen} from '@testing-library/react-native'
import {TabLoadingState} from './TabLoadingState'
import {TandeoLoader} from './TandeoLoader'
import {TandeoOrbLoader} from './TandeoOrbLoader'

test.each([
  ['a tab', TabLoadingState],
  ['the orb alone', TandeoOrbLoader],
])('%s is one busy element for a screen reader', async (_what, Loader) => {
  await render(<Loader />)
  expect(screen.getByRole('progressbar', {busy: true})).toHaveAccessibleName('Loading')
})

test('the full-screen loader says that the app is loading', async () => {
  await render(<TandeoLoader />)
  expect(screen.getByText('Loading')).toBeOnTheScreen()
})
