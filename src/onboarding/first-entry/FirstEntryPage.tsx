/*
 * Lays out one first-entry question as a scrolling part, with the icon, title and texts, above a
 * footer with the error and the buttons. `FirstEntryPage` builds on `PageScroll`, which is also
 * exported for content that has its own buttons. The `compact` styles come later in each style
 * array and so override the normal sizes.
 */
import type {ReactNode} from 'react'
import {ScrollView, StyleSheet, View} from 'react-native'
import {ConsentButton} from '@/auth/consent/ConsentButton'
import {consentStyles} from '@/auth/consent/consentStyles'
import {SaveError} from '@/auth/consent/ConsentSheetContent'
import {Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface PageButton {
  label: string
  onPress: () => void
  /**
   * Counts as false if omitted.
   */
  loading?: boolean
}

interface FirstEntryPageProps {
  /** Uses less space, for low windows. */
  compact: boolean
  icon: ReactNode
  title: string
  text: string
  /** Extra content below the text. */
  children?: ReactNode
  /**
   * Only `undefined` leaves the hint out. An empty string would still render a text element and
   * add a gap.
   */
  hint?: string
  /**
   * Null shows no error. A message appears above the buttons, where it is visible at every scroll
   * position.
   */
  error: string | null
  primary: PageButton
  secondary?: PageButton
}

/** Layout of a first-entry question with up to two buttons. */
export function FirstEntryPage({
  compact,
  icon,
  title,
  text,
  children,
  hint,
  error,
  primary,
  secondary,
}: FirstEntryPageProps) {
  const styles = useThemedStyles(consentStyles)
  const {muted} = useColors()
  return (
    <>
      <PageScroll compact={compact}>
        <View style={[layout.icon, compact && layout.compactIcon]}>{icon}</View>
        <Text accessibilityRole="header" style={[styles.title, compact && layout.compactTitle]}>
          {title}
        </Text>
        <Text style={[styles.body, compact && layout.compactText]}>{text}</Text>
        {children}
        {hint !== undefined && (
          <Text style={[styles.detail, layout.hint, {color: muted}]}>{hint}</Text>
        )}
      </PageScroll>
      {/* Outside the scroll view, so that the buttons are always visible. */}
      <View style={[layout.footer, compact && layout.compactFooter]}>
        {error !== null && <SaveError message={error} />}
        <ConsentButton {...primary} loading={primary.loading ?? false} compact={compact} />
        {secondary && (
          <ConsentButton
            {...secondary}
            loading={secondary.loading ?? false}
            compact={compact}
            secondary
          />
        )}
      </View>
    </>
  )
}

/**
 * With `handled`, a button inside can be pressed while the keyboard is open; otherwise the first
 * tap would only close the keyboard.
 */
export const PageScroll = ({compact, children}: {compact: boolean; children: ReactNode}) => (
  <ScrollView
    showsVerticalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
    contentContainerStyle={[layout.page, compact && layout.compactPage]}
  >
    {children}
  </ScrollView>
)

/**
 * `flexGrow: 1` makes short content fill the scroll view, so that it can be centred, while longer
 * content still scrolls. Compact pages start at the top instead.
 */
const layout = StyleSheet.create({
  page: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 14,
    paddingHorizontal: 20,
    paddingVertical: 16,
  },
  compactPage: {justifyContent: 'flex-start', gap: 8, paddingVertical: 6},
  icon: {width: 68, height: 68, alignItems: 'center', justifyContent: 'center'},
  compactIcon: {width: 50, height: 50},
  compactTitle: {fontSize: 18, lineHeight: 23},
  compactText: {fontSize: 13, lineHeight: 18},
  hint: {textAlign: 'center'},
  footer: {
    width: '100%',
    maxWidth: 460,
    alignSelf: 'center',
    gap: 10,
    paddingHorizontal: 20,
    paddingTop: 10,
    paddingBottom: 16,
  },
  compactFooter: {gap: 8, paddingTop: 6, paddingBottom: 6},
})
