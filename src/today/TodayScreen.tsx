import {useIsFocused, useLocalSearchParams, useRouter} from 'expo-router'
import {useEffect, useState} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {SafeAreaView, useSafeAreaInsets} from 'react-native-safe-area-context'
import {useDataSelector} from '@/data/context'
import type {DateParts} from '@/i18n/dates'
import {i18n} from '@/i18n/i18n'
import {DEFAULT_LANGUAGE_TAG} from '@/i18n/locale'
import {useToday} from '@/i18n/useToday'
import {OnboardingChecklist} from '@/onboarding/OnboardingChecklist'
import {firstRouteParam} from '@/platform/routeParameter'
import {TaskCardOverlayProvider} from '@/tasks/card/TaskCardOverlayProvider'
import {ErrorBanner} from '@/ui/kit/ErrorBanner'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {TabScreenList} from '@/ui/listTools/TabScreenList'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {AIIcon} from '@/ui/marks/AIIcon'
import {useBackKey} from '@/ui/useBackKey'
import {ViewSwitch} from '@/ui/ViewSwitch'
import {lazyComponent} from '@/ui/lazyComponent'
import {todayCopy} from './copy'
import {type TodayRow, getRowItemType} from './todayRows'
import {TodaySheets} from './TodaySheets'
import {type TodayScreenModel, useTodayScreen} from './useTodayScreen'
import {ActivePlanStatus} from './views/ActivePlanStatus'
import {TodayEmptyState} from './views/TodayEmptyState'
import {TodayHeader} from './views/TodayHeader'
import {TodayRowView} from './views/TodayRowView'

const UpcomingView = lazyComponent(() => import('./UpcomingView'), 'UpcomingView')

export function TodayScreen() {
  const model = useTodayScreen()
  const isToday = model.mode === 'today'
  useBackKey(useIsFocused() && !isToday, model.toggleMode)
  return (
    <SafeAreaView edges={['left', 'right']} style={styles.screen}>
      <ViewSwitch view={model.mode}>
        {isToday ? <Day model={model} /> : <Upcoming model={model} />}
      </ViewSwitch>
      {isToday && <AiButton onPress={model.toggleAiMenu} />}
      <TodaySheets model={model} />
    </SafeAreaView>
  )
}

/** Formats a date in the app's language, ignoring the device's region. */
const formatHeaderDate = (day: Date, parts: DateParts): string =>
  new Intl.DateTimeFormat(DEFAULT_LANGUAGE_TAG[i18n.resolvedLanguage], parts).format(day)

function Header({mode, toggleMode}: Pick<TodayScreenModel, 'mode' | 'toggleMode'>) {
  const today = useToday()
  return (
    <TodayHeader
      dateLabel={formatHeaderDate(today, {day: 'numeric', month: 'long'})}
      weekdayLabel={formatHeaderDate(today, {weekday: 'long'})}
      mode={mode}
      onToggleMode={toggleMode}
    />
  )
}

/**
 * Passes each part only the props it renders, so opening a sheet doesn't rerender the list, which
 * is slow.
 */
function Day({model}: {model: TodayScreenModel}) {
  const {day, plan, taskActions, eventActions, openPlan} = model
  const {isLoading, workspaces, calendarEventItemsById, reveal} = day
  const router = useRouter()
  const error = useDataSelector(data => data.error)
  const pullRefresh = usePullRefresh(model.refreshAll)
  const cards = {workspaces, calendarEventItemsById, taskActions, eventActions}
  return (
    <TaskCardOverlayProvider>
      <TabScreenList
        rows={isLoading ? noRows : day.rows}
        renderRow={row => <TodayRowView row={row} cards={cards} onReveal={reveal} />}
        typeOf={getRowItemType}
        roomBelow={AI_BUTTON_SIZE}
        header={
          <View style={styles.top}>
            <Header mode={model.mode} toggleMode={model.toggleMode} />
            <Checklist />
            {error && <ErrorBanner text={error} />}
            {plan.summary && <ActivePlanStatus summary={plan.summary} onPress={openPlan} />}
          </View>
        }
        placeholder={
          isLoading ? (
            <TabLoadingState variant="list" />
          ) : (
            <TodayEmptyState
              hasProjects={day.hasProjects}
              canBuildPlan={day.canBuildPlan}
              onAddTask={model.openNewTask}
              onAddEvent={model.openNewEvent}
              onPlan={openPlan}
              onCreateProject={() => router.push('/workspaces')}
            />
          )
        }
        pullRefresh={isLoading ? undefined : pullRefresh}
      />
    </TaskCardOverlayProvider>
  )
}

const AI_BUTTON_SIZE = 68
const AI_BUTTON_SIDE = 16

const noRows: readonly TodayRow[] = []

const Upcoming = ({model}: {model: TodayScreenModel}) => (
  <UpcomingView
    header={<Header mode={model.mode} toggleMode={model.toggleMode} />}
    taskActions={model.taskActions}
    eventActions={model.eventActions}
    refresh={model.refreshAll}
  />
)

/**
 * The URL parameter `expandOnboarding` expands the checklist. It is cleared afterwards so that the
 * same link works again.
 */
function Checklist() {
  const router = useRouter()
  const request = firstRouteParam(useLocalSearchParams().expandOnboarding)
  useEffect(() => {
    if (!request) return
    const frame = requestAnimationFrame(() => router.setParams({expandOnboarding: undefined}))
    return () => cancelAnimationFrame(frame)
  }, [request, router])
  return <OnboardingChecklist expandRequest={request} />
}

function AiButton({onPress}: {onPress: () => void}) {
  const {bottom, right} = useSafeAreaInsets()
  const window = useWindowDimensions()
  const [width, setWidth] = useState(window.width)
  const isInFront = useIsFocused()
  // In a wide window the screen is a centered column, so move the button into the empty margin.
  // Unfocused tabs measure only the column.
  const beside = isInFront ? (window.width - width) / 2 : 0
  return (
    <View
      onLayout={({nativeEvent}) => setWidth(nativeEvent.layout.width)}
      style={[styles.aiLine, {bottom: Math.max(bottom + 84, 108), paddingRight: right}]}
    >
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={todayCopy.timeline.aiAssistant}
        hitSlop={6}
        onPress={onPress}
        style={({pressed}) => [
          styles.aiButton,
          beside > AI_BUTTON_SIZE + AI_BUTTON_SIDE && {marginRight: AI_BUTTON_SIDE - beside},
          pressed && styles.pressed,
        ]}
      >
        <AIIcon size={54} />
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: {flex: 1},
  top: {paddingBottom: 12, gap: 12},
  aiLine: {
    position: 'absolute',
    left: 0,
    right: 0,
    alignItems: 'flex-end',
    zIndex: 2,
    pointerEvents: 'box-none',
  },
  aiButton: {
    marginRight: AI_BUTTON_SIDE,
    width: AI_BUTTON_SIZE,
    height: AI_BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    // Rounds the keyboard focus ring.
    borderRadius: 24,
  },
  pressed: {opacity: 0.78},
})
