import {fireEvent, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../../../testing/ScreenFrame'
import {i18n} from '@/i18n/i18n'
import {miscCopy} from '@/i18n/miscCopy'
import {links} from '@/platform/links'
import {normalizeTaskHelpResponse} from '../run'
import {ReadyResult} from './ReadyResult'

beforeAll(() => i18n.setLanguage('en'))

async function show(preview: object, frozen = false) {
  const toggled: string[] = []
  await render(
    <ScreenFrame>
      <ReadyResult
        run={normalizeTaskHelpResponse({id: 'r1', preview})}
        selected={new Set(['a'])}
        frozen={frozen}
        onToggle={id => toggled.push(id)}
      />
    </ScreenFrame>,
  )
  return toggled
}

test('shows only sections with content', async () => {
  await show({warnings: ['Mind the gap']})
  const headings = screen.getAllByRole('header').map(heading => heading.props.children)
  expect(headings).toEqual([miscCopy.helpTask.warnings])
  await show({})
  expect(screen.getByText(miscCopy.helpTask.noResult)).toBeTruthy()
})

test('a proposal can be selected or excluded until it is being created', async () => {
  const steps = [{id: 'a', title: 'Ask Ann'}]
  const name = miscCopy.helpTask.excludeSuggestion('Ask Ann')
  const toggled = await show({steps})
  await fireEvent.press(screen.getByRole('checkbox', {name, checked: true}))
  expect(toggled).toEqual(['a'])
  const frozen = await show({steps}, true)
  await fireEvent.press(screen.getByRole('checkbox', {name}))
  expect(frozen).toEqual([])
})

test('only web, mail and phone links are opened', async () => {
  const opened: string[] = []
  jest.spyOn(links, 'openUrl').mockImplementation(async url => void opened.push(url))
  const urls = [
    'https://example.com',
    'javascript:alert(1)',
    'file:///etc/passwd',
    'tg://resolve',
    null,
  ]
  await show({sources: urls.map(url => ({title: `From ${url}`, url}))})
  for (const url of urls) await fireEvent.press(screen.getByText(`From ${url}`))
  expect(opened).toEqual(['https://example.com'])
})
