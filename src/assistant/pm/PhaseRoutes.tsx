import Check from 'lucide-react-native/icons/check'
import {StyleSheet, View} from 'react-native'
import Svg, {Path} from 'react-native-svg'
import type {WorkspacePhase} from '@/data/types'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {pmCopy} from './copy'
import {getPhaseCurvePath} from './getPhaseCurvePath'

interface RouteProps {
  phases: readonly WorkspacePhase[]
  /** Index of the current phase, or -1 if there is none. */
  currentIndex: number
}

type PhaseState = 'done' | 'current' | 'upcoming'

const getPhaseState = (index: number, currentIndex: number): PhaseState =>
  index < currentIndex ? 'done' : index === currentIndex ? 'current' : 'upcoming'

/** Shows a few phases side by side along a curve. */
export function Route({phases, currentIndex}: RouteProps) {
  const themed = useThemedStyles(routeStyles)
  if (phases.length === 0) return null
  return (
    <View style={styles.route}>
      {phases.length > 1 && (
        <View style={styles.way}>
          <Svg width="100%" height={52} viewBox="0 0 100 52" preserveAspectRatio="none">
            <Path
              d={getPhaseCurvePath(phases.length)}
              stroke="#DDD5C9"
              strokeWidth={1.2}
              strokeLinecap="round"
              vectorEffect="non-scaling-stroke"
              fill="none"
            />
          </Svg>
        </View>
      )}
      {phases.map(({id, title}, index) => {
        const state = getPhaseState(index, currentIndex)
        return (
          <View key={id ?? index} accessible style={styles.stop}>
            <View style={styles.above}>{state === 'current' && <NowPill />}</View>
            <Marker state={state} />
            <TruncatedText
              numberOfLines={2}
              style={[themed.title, styles.stopTitle, themed[state]]}
            >
              {title}
            </TruncatedText>
            {state !== 'upcoming' && (
              <Text style={[themed.status, state === 'done' && themed.doneStatus]}>
                {state === 'done' ? pmCopy.done : pmCopy.current}
              </Text>
            )}
          </View>
        )
      })}
    </View>
  )
}

/** Shows many phases in a vertical list. */
export function VerticalRoute({phases, currentIndex}: RouteProps) {
  const themed = useThemedStyles(routeStyles)
  const texts = {done: pmCopy.done, current: pmCopy.currentPhase, upcoming: pmCopy.next}
  return (
    <View>
      {phases.map(({id, title}, index) => {
        const state = getPhaseState(index, currentIndex)
        return (
          <View key={id ?? index} accessible style={styles.row}>
            <View style={styles.rail}>
              <Marker state={state} />
              {index < phases.length - 1 && (
                <View style={[themed.line, state === 'done' && themed.doneLine]} />
              )}
            </View>
            <View style={styles.words}>
              <View style={styles.titleRow}>
                <Text style={[themed.title, styles.rowTitle, themed[state]]}>{title}</Text>
                {state === 'current' && <NowPill />}
              </View>
              <Text style={[themed.status, state === 'done' && themed.doneStatus]}>
                {texts[state]}
              </Text>
            </View>
          </View>
        )
      })}
    </View>
  )
}

function Marker({state}: {state: PhaseState}) {
  const themed = useThemedStyles(routeStyles)
  const colors = useColors()
  return (
    <View
      style={[
        themed.marker,
        state === 'done' && themed.doneMarker,
        state === 'current' && themed.currentMarker,
      ]}
    >
      {state === 'done' && <Check size={13} strokeWidth={3} color={colors.surface} />}
      {state === 'current' && <View style={themed.currentDot} />}
    </View>
  )
}

function NowPill() {
  const themed = useThemedStyles(routeStyles)
  return (
    <View style={themed.pill}>
      <Text style={themed.pillText}>{pmCopy.now}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  route: {minHeight: 118, paddingTop: 4, flexDirection: 'row'},
  way: {position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none'},
  stop: {flex: 1, minWidth: 0, alignItems: 'center', gap: 4},
  above: {height: 20, justifyContent: 'center'},
  stopTitle: {maxWidth: 90, paddingHorizontal: 2, textAlign: 'center'},
  row: {flexDirection: 'row', gap: 12},
  rail: {width: 32, alignItems: 'center'},
  words: {flex: 1, minWidth: 0, minHeight: 54, paddingTop: 3, paddingBottom: 14},
  titleRow: {flexDirection: 'row', alignItems: 'flex-start', gap: 8},
  rowTitle: {flex: 1, minWidth: 0},
})

const routeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    marker: {
      width: 28,
      height: 28,
      borderRadius: 14,
      borderWidth: 2,
      borderColor: colors.creamStrong,
      backgroundColor: colors.background,
      alignItems: 'center',
      justifyContent: 'center',
    },
    doneMarker: {borderColor: colors.amber, backgroundColor: colors.amber},
    currentMarker: {
      width: 32,
      height: 32,
      marginVertical: -2,
      borderRadius: 16,
      borderColor: colors.amber,
      boxShadow: `0 0 5px ${colors.amber}66`,
    },
    currentDot: {width: 10, height: 10, borderRadius: 5, backgroundColor: colors.amber},
    title: {fontSize: 12, lineHeight: 16},
    done: {fontWeight: '600', color: colors.amber},
    current: {fontWeight: '600', color: colors.ink},
    upcoming: {color: colors.muted},
    status: {fontSize: 11, lineHeight: 15, color: colors.muted},
    doneStatus: {color: colors.amber},
    pill: {
      minHeight: 18,
      paddingHorizontal: 7,
      borderRadius: 9,
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
    pillText: {fontSize: 9, lineHeight: 12, fontWeight: '600', color: colors.selectedInk},
    line: {flex: 1, width: 2, minHeight: 22, backgroundColor: colors.creamStrong},
    doneLine: {backgroundColor: colors.amber},
  })
