import {render, screen} from '@testing-library/react-native'
import {TabLoadingState} from './TabLoadingState'
import {TandeoLoader} from './TandeoLoader'
import {TandeoOrbLoader} from './TandeoOrbLoader'

test.each([
  ['a tab', TabLoadingState],
  ['the orb alone', TandeoOrbLoader],
])('%s is a single busy element for screen readers', async (_what, Loader) => {
  await render(<Loader />)
  expect(screen.getByRole('progressbar', {busy: true})).toHaveAccessibleName('Loading')
})

test('the full-screen loader has a visible label', async () => {
  await render(<TandeoLoader />)
  expect(screen.getByText('Loading')).toBeOnTheScreen()
})
