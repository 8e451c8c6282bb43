/*
 * Shows the summary across all projects in one of two layouts. If a summary exists, the card holds
 * its date, its text and a small refresh button; otherwise it is a single row that explains the
 * situation and offers to build one. Both layouts read the same portfolio state and call the same
 * refresh callback, so building, retrying and refreshing are one action for the caller. The card
 * starts nothing by itself.
 */
import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import type {PmPortfolioState} from '@/data/model/aiTypes'
import {formatDate} from '@/i18n/dates'
import {Button} from '@/ui/kit/Button'
import {AIIcon} from '@/ui/marks/AIIcon'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {pmCopy} from './copy'

/**
 * A count of null differs from 0: null leads to the searching text, while 0 says that there is not
 * enough to summarise.
 */
interface SummaryCardProps {
  state: PmPortfolioState
  /** Null while the projects are loading. */
  projectCount: number | null
  onRefresh: () => void
}

/** Shows the AI summary of all projects, or a button to create one. */
export function SummaryCard({state, projectCount, onRefresh}: SummaryCardProps) {
  const themed = useThemedStyles(summaryStyles)
  const isLarge = useLargeText()
  const {amber, ink} = useColors()
  const {summary, summaryStatus, summaryError} = state
  const isRefreshing = summaryStatus === 'refreshing'
  // Built once because both layouts show it. A refresh that fails can thus put its error below the
  // old summary instead of replacing it.
  const error = summaryError && <Text style={themed.error}>{summaryError}</Text>
  // An existing summary takes precedence over the status, so it stays readable while a new one is
  // made or after that has failed.
  if (summary) {
    // If formatDate yields an empty result for the creation time, the title says that the summary
    // was made just now.
    const when = formatDate(summary.createdAt, {day: 'numeric', month: 'short'}) || pmCopy.justNow
    return (
      <View style={themed.card}>
        <View style={styles.row}>
          <AIIcon size={30} />
          <Text accessibilityRole="header" style={[themed.title, styles.words]}>
            {pmCopy.bigPictureAt(when)}
          </Text>
          <RefreshButton isRefreshing={isRefreshing} onPress={onRefresh} />
        </View>
        <Text selectable style={themed.summary}>
          {summary.text}
        </Text>
        {summary.isStale && <Text style={themed.stale}>{pmCopy.staleSummary}</Text>}
        {error}
      </View>
    )
  }
  const {searchingSignals, willReviewAll, gathering, retry, build} = pmCopy
  // The text is chosen in order: no projects or no assessments first, then a running refresh or an
  // unknown count, and last the number of projects to review. With 5 projects and no refresh
  // running, that is willReviewAll(5); with null it is the searching text. The button's label
  // depends only on the summary status: gathering while refreshing, retry after a failure, and
  // build otherwise.
  return (
    <View style={[themed.card, styles.row, isLarge && styles.largeRow]}>
      <AIIcon size={36} />
      <View style={[styles.words, isLarge && styles.largeWords]}>
        <TruncatedText accessibilityRole="header" numberOfLines={1} style={themed.title}>
          {pmCopy.bigPicture}
        </TruncatedText>
        {projectCount === 0 || state.summaryEmptyState === 'no_assessments' ? (
          <Text style={themed.text}>{pmCopy.notEnoughText}</Text>
        ) : (
          <TruncatedText numberOfLines={2} style={themed.text}>
            {isRefreshing || projectCount === null ? searchingSignals : willReviewAll(projectCount)}
          </TruncatedText>
        )}
        {error}
      </View>
      <Button
        tone="soft"
        label={isRefreshing ? gathering : summaryStatus === 'failed' ? retry : build}
        loading={isRefreshing}
        disabled={isRefreshing}
        ink={amber}
        hitSlop={6}
        onPress={onRefresh}
        style={[styles.action, isLarge && styles.largeAction]}
        labelStyle={[styles.actionLabel, {color: ink}]}
      />
    </View>
  )
}

/**
 * The spinner takes the icon's place inside a box of fixed size, so the title beside it does not
 * move when a refresh starts. The button is disabled meanwhile, which prevents a second request
 * from here.
 */
function RefreshButton({isRefreshing, onPress}: {isRefreshing: boolean; onPress: () => void}) {
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={pmCopy.refreshSummary}
      aria-busy={isRefreshing}
      disabled={isRefreshing}
      onPress={onPress}
      style={({pressed}) => [styles.refresh, pressed && styles.pressed]}
    >
      {isRefreshing ? (
        <ActivityIndicator size="small" color={colors.amber} />
      ) : (
        <RefreshCw size={18} color={colors.amber} />
      )}
    </Pressable>
  )
}

/**
 * The refresh button keeps a touch area of 44 by 44, but its negative margins reduce the height it
 * takes in the row to 44 - 16 = 28. That is less than the 30 of the icon beside it, so the button
 * does not make the row taller. On the right, it reaches 8 into the card's padding of 14.
 */
const styles = StyleSheet.create({
  row: {flexDirection: 'row', alignItems: 'center', gap: 10},
  words: {flex: 1, minWidth: 0, gap: 2},
  // With large text, the button wraps below the texts.
  largeRow: {flexWrap: 'wrap'},
  largeWords: {flexBasis: '75%'},
  largeAction: {marginLeft: 'auto'},
  pressed: {opacity: 0.72},
  action: {paddingHorizontal: 14},
  actionLabel: {fontSize: 13},
  refresh: {
    width: 44,
    height: 44,
    marginVertical: -8,
    marginRight: -8,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
  },
})

/**
 * The stale note has its own top border and padding, so the divider exists only when the note is
 * shown.
 */
const summaryStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: 10,
      padding: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    text: {fontSize: 12, lineHeight: 17, color: colors.muted},
    summary: {fontSize: 14, lineHeight: 20, color: colors.text},
    stale: {
      paddingTop: 10,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      fontSize: 12,
      lineHeight: 17,
      color: colors.amber,
    },
    error: {fontSize: 12, lineHeight: 17, color: colors.rose},
  })
