/*
 * Tests FlashList's internal classes directly, without rendering a list. The bare import of
 * './WindowedList' matters, since loading it patches the prototypes that both tests rely on.
 */
import {ConsecutiveNumbers} from '@shopify/flash-list/dist/recyclerview/helpers/ConsecutiveNumbers'
import {RVLinearLayoutManagerImpl} from '@shopify/flash-list/dist/recyclerview/layout-managers/LinearLayoutManager'
import {RenderStackManager} from '@shopify/flash-list/dist/recyclerview/RenderStackManager'
import './WindowedList'

test('removing a row also removes its view', () => {
  const manager = new RenderStackManager()
  const show = (rows: string, lastInView: number) => {
    // Capitals sort before 'a', so they become headings.
    const typeOf = (index: number) => (rows[index]! < 'a' ? 'heading' : 'row')
    const wanted = new ConsecutiveNumbers(0, lastInView)
    manager.sync(index => rows[index]!, typeOf, wanted, rows.length)
    const views = [...manager.getRenderStack().values()]
    return views.map(({index, stableId}) => `${index}${stableId}`).sort()
  }
  show('AabcBde', 3)
  show('abcBde', 5)
  // Only index 0 is wanted, yet the other four remaining rows keep their views; just the view of
  // 'a' must be gone.
  expect(show('bcBde', 0)).toEqual(['0b', '1c', '2B', '3d', '4e'])
})

test('before any measurement, enough rows for a full window are rendered', () => {
  const layout = new RVLinearLayoutManagerImpl({
    windowSize: {width: 390, height: 700},
    maxColumns: 1,
    horizontal: false,
    optimizeItemArrangement: true,
    overrideItemLayout() {},
    getItemType: () => 'row',
  })
  // At 70 per unmeasured row, a window of 700 needs 10 rows; an estimate of 200 would give about
  // 4.
  layout.modifyLayout([], 500)
  expect(layout.getVisibleLayouts(0, 700).toArray().length).toBeGreaterThanOrEqual(10)
})
