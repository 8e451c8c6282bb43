/*
 * Draws the floating tab bar and hosts the two create sheets beside it. The navigator's state
 * gives the active route, and from it come the selected column, the layout and the label scale.
 * The grid reports its measured width back into state, and only then can the pill be placed. A tab
 * press goes out as an event first and navigates only if no listener prevents it. The capture
 * button passes nothing to the sheets directly: both sides meet in `useCreateFlows`, which the
 * button calls to open a sheet and `CreateSheets` reads to show it.
 */
import type {BottomTabBarProps} from 'expo-router/js-tabs'
import {useState} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useDataSelector} from '@/data/context'
import {useTranslation} from '@/i18n/i18n'
import {useCreateFlows} from '@/onboarding/CreateFlowsProvider'
import {OnboardingCoachmark} from '@/onboarding/OnboardingCoachmark'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {useCompleteTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {analytics} from '@/platform/analytics/analytics'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {lazyComponent} from '@/ui/lazyComponent'
import {TAB_BAR_COLORS} from './barColors'
import {getBarLayout, maxLabelFontScale} from './barLayout'
import {CaptureFab} from './CaptureFab'
import {NavItem} from './NavItem'
import {SlidingPill} from './SlidingPill'
import {getTabColumn, TAB_GRID_ORDER, TAB_ITEMS} from './tabItems'

const QuickCreateSheet = lazyComponent(
  () => import('@/quick-create/QuickCreateSheet'),
  'QuickCreateSheet',
)
const CreateJourneyModal = lazyComponent(
  () => import('@/workspaces/CreateJourneyModal'),
  'CreateJourneyModal',
)

interface MobileBottomTabBarProps extends Pick<
  BottomTabBarProps,
  'state' | 'descriptors' | 'emitter' | 'navigateToTab'
> {
  /**
   * Hides the bar with `display: 'none'` instead of unmounting it, so the measured grid width and
   * the pill's position survive. The sheets are siblings of the bar and stay visible.
   */
  hidden: boolean
}

/** The tab bar, and the two create sheets that any screen can open. */
export const MobileBottomTabBar = ({hidden, ...navigator}: MobileBottomTabBarProps) => (
  <>
    <FloatingBar {...navigator} hidden={hidden} />
    <CreateSheets />
  </>
)

function FloatingBar({
  state,
  descriptors,
  emitter,
  navigateToTab,
  hidden,
}: MobileBottomTabBarProps) {
  const {t} = useTranslation()
  const {mode, colors: palette} = useTheme()
  const {width: windowWidth, fontScale} = useWindowDimensions()
  const insets = useSafeAreaInsets()
  // 0 until the first layout pass. The pill is not mounted before that, because its column width
  // is a seventh of this value.
  const [gridWidth, setGridWidth] = useState(0)
  const colors = TAB_BAR_COLORS[mode]

  const activeRoute = state.routes[state.index]
  const activeColumn = getTabColumn(activeRoute?.name)
  // Depends on the route as well as the width: at 800 points the AI tab gets the tablet layout and
  // every other tab the phone one, so switching tabs can resize the bar.
  const layout = getBarLayout(activeRoute?.name, windowWidth)
  // Follows the system font scale up to what the columns can hold. In a 390 point window the phone
  // grid is 390 - 16 - 16 = 358 wide, so the cap is 358 / 7 / (5.6 * 9), about 1.015: a system
  // scale of 1.3 becomes 1.015, while 0.85 stays.
  const labelScale = Math.min(fontScale, maxLabelFontScale(layout, windowWidth))
  // Lifts the bar by this much and sizes the backdrop to fill the same strip. An inset of 34 gives
  // 34, an inset of 0 gives 2.
  const spaceBelow = Math.max(insets.bottom, 2)

  // Cell order comes from `TAB_GRID_ORDER`, not from the navigator's routes. The cells share the
  // width equally, so there must be one for each of the `TAB_COLUMNS` the pill divides by; the
  // spacer holds the empty middle one.
  const cells = TAB_GRID_ORDER.map(name => {
    if (name === 'spacer') return <View key={name} style={styles.spacer} />
    const route = state.routes.find(candidate => candidate.name === name)
    if (!route) return null
    const {column, icon, label} = TAB_ITEMS[name]
    // Compares columns, not names, so that the agents route, which shares column 2, selects Tasks.
    const isActive = column === activeColumn
    const badge = descriptors[route.key]?.options.tabBarBadge
    return (
      <NavItem
        key={name}
        icon={icon}
        label={t(label)}
        isActive={isActive}
        badge={typeof badge === 'number' ? badge : undefined}
        layout={layout}
        labelScale={labelScale}
        onPress={() => {
          // Emitted for the active tab too, so its screen can still react to the press. Must come
          // before the check below, which reads whether a listener prevented the default.
          const event = emitter.emit({
            type: 'tabPress',
            target: route.key,
            canPreventDefault: true,
          })
          if (isActive || event.defaultPrevented) return
          // Reached only when the tab really changes, so repeated presses on the active tab are
          // not counted.
          analytics.capture('navigation tab selected', {tab: name})
          navigateToTab(route.key)
        }}
        onLongPress={() => emitter.emit({type: 'tabLongPress', target: route.key})}
      />
    )
  })

  return (
    <View
      style={[
        styles.floating,
        {left: layout.sideInset, right: layout.sideInset, bottom: spaceBelow},
        hidden && styles.hidden,
      ]}
    >
      <View
        style={[
          styles.backdrop,
          {
            left: -layout.sideInset,
            right: -layout.sideInset,
            bottom: -spaceBelow,
            height: spaceBelow,
            backgroundColor: palette.background,
          },
        ]}
      />
      <View style={[styles.frame, {maxWidth: layout.maxWidth, paddingTop: layout.spaceAbove}]}>
        <View
          style={[
            styles.panel,
            {
              minHeight: layout.panelMinHeight,
              borderRadius: layout.panelRadius,
              paddingTop: layout.panelTop,
              paddingHorizontal: layout.panelSides,
              backgroundColor: colors.shell,
            },
            colors.shellLift,
          ]}
        >
          <View
            role="tablist"
            testID="tab-grid"
            style={[styles.grid, {minHeight: layout.cellMinHeight}]}
            onLayout={({nativeEvent}) => {
              // A hidden bar has a width of 0. Ignored, so that the pill keeps its position.
              const {width} = nativeEvent.layout
              if (width > 0) setGridWidth(width)
            }}
          >
            {gridWidth > 0 && (
              <SlidingPill
                column={activeColumn}
                gridWidth={gridWidth}
                shape={layout.pill}
                color={colors.pill}
              />
            )}
            {cells}
          </View>
        </View>
        <View style={[styles.captureBand, {height: layout.capture}]}>
          <CaptureButton isToday={activeRoute?.name === 'index'} layout={layout} />
        </View>
      </View>
    </View>
  )
}

function CaptureButton({
  isToday,
  layout,
}: {
  isToday: boolean
  layout: ReturnType<typeof getBarLayout>
}) {
  const {t} = useTranslation()
  const {activeGuide, consumeGuide} = useOnboarding()
  const {openQuickCreate} = useCreateFlows()
  // The guide can be active on any tab, but its coachmark shows only on the index route.
  const isGuideShown = activeGuide === 'smartCapture' && isToday
  return (
    <OnboardingCoachmark
      label={t('onboarding.quickCreateCoachmark')}
      placement="above"
      testID="onboarding-smart-capture-coachmark"
      visible={isGuideShown}
    >
      <CaptureFab
        accessibilityLabel={t('common.create')}
        layout={layout}
        onCapture={() => {
          analytics.capture('quick create opened', {entry_point: 'tab_bar'})
          // Opening the sheet from another tab leaves the guide unconsumed, so it can still appear
          // on the index route.
          if (isGuideShown) consumeGuide('smartCapture')
          openQuickCreate()
        }}
      />
    </OnboardingCoachmark>
  )
}

function CreateSheets() {
  const completeTutorialAction = useCompleteTutorialAction()
  const flows = useCreateFlows()
  const refreshAfterEdit = useDataSelector(data => data.refreshAfterEdit)
  return (
    <>
      <QuickCreateSheet
        flow={flows.quickCreateFlow}
        visible={flows.quickCreateVisible}
        onClose={flows.closeQuickCreate}
        onReopen={() => flows.openQuickCreate('capture')}
        onSaved={count => {
          // Closing a save with nothing in it reports 0 and must not complete the tutorial step.
          if (count > 0) completeTutorialAction('capture')
        }}
      />
      {flows.projectCreationOpen && (
        <CreateJourneyModal
          open
          onAiComplete={() => completeTutorialAction('aiProject')}
          onOpenChange={open => {
            // Only closing is handled here, since the modal is mounted only while the flow is
            // open.
            if (!open) flows.closeProjectCreation()
          }}
          onComplete={() => {
            flows.closeProjectCreation()
            refreshAfterEdit()
          }}
        />
      )}
    </>
  )
}

/**
 * With `box-none`, the empty areas around the panel and beside the capture button let touches
 * through to what lies beneath. The capture band starts at the top of the frame: on a phone, 32 of
 * the button's 58 points rise above the panel and 26 overlap it.
 */
const styles = StyleSheet.create({
  floating: {position: 'absolute', zIndex: 100, pointerEvents: 'box-none'},
  hidden: {display: 'none'},
  // Covers content that would otherwise be visible below the bar.
  backdrop: {position: 'absolute', pointerEvents: 'none'},
  frame: {width: '100%', alignSelf: 'center', pointerEvents: 'box-none'},
  panel: {
    width: '100%',
    paddingBottom: 8,
    borderWidth: 1,
    borderColor: 'rgba(17,24,39,0.05)',
  },
  grid: {flexDirection: 'row', alignItems: 'flex-end'},
  spacer: {flex: 1, pointerEvents: 'none'},
  captureBand: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    zIndex: 30,
    // Above the panel's elevation, because Android orders views by elevation first.
    elevation: 30,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
})
