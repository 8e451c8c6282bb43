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
  loading?: boolean
}

interface FirstEntryPageProps {
  /** The window is low: everything stands closer together. */
  compact: boolean
  mark: ReactNode
  title: string
  text: string
  /** What else belongs to the question. */
  children?: ReactNode
  hint?: string
  error: string | null
  primary: PageButton
  secondary?: PageButton
}

/** One question of the first entry: what it is about, and its answers. */
export function FirstEntryPage({
  compact,
  mark,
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
        <View style={[layout.mark, compact && layout.compactMark]}>{mark}</View>
        <Text accessibilityRole="header" style={[styles.title, compact && layout.compactTitle]}>
          {title}
        </Text>
        <Text style={[styles.body, compact && layout.compactText]}>{text}</Text>
        {children}
        {hint !== undefined && (
          <Text style={[styles.detail, layout.hint, {color: muted}]}>{hint}</Text>
        )}
      </PageScroll>
      {/* However long the page is, the way on stays in sight. */}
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

export const PageScroll = ({compact, children}: {compact: boolean; children: ReactNode}) => (
  <ScrollView
    showsVerticalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
    contentContainerStyle={[layout.page, compact && layout.compactPage]}
  >
    {children}
  </ScrollView>
)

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
  mark: {width: 68, height: 68, alignItems: 'center', justifyContent: 'center'},
  compactMark: {width: 50, height: 50},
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
