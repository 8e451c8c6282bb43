/*
 * Wraps part of the screen in a React error boundary, which swaps its children for a short notice
 * once one of them throws while rendering.
 */
import {Component, type ReactNode} from 'react'
import {StyleSheet} from 'react-native'
import {Card} from '@/ui/kit/Card'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'

/**
 * AI reports can contain unexpected values. An error while rendering one must not crash the app.
 */
export class PmScreenErrorBoundary extends Component<{children: ReactNode}, {hasFailed: boolean}> {
  /**
   * Nothing sets this back to false, so the notice stays until the boundary is mounted anew, for
   * example with a different key.
   */
  override state = {hasFailed: false}

  /**
   * React calls this after a descendant throws during rendering and merges the result into the
   * state. Errors in event handlers or promises do not arrive here.
   */
  static getDerivedStateFromError() {
    return {hasFailed: true}
  }

  override render() {
    return this.state.hasFailed ? <PmUnavailableCard /> : this.props.children
  }
}

function PmUnavailableCard() {
  const styles = useThemedStyles(cardStyles)
  return (
    <Card>
      <Text accessibilityRole="header" style={styles.title}>
        {aiScreenCopy.pmUnavailableTitle}
      </Text>
      <Text style={styles.text}>{aiScreenCopy.pmUnavailableText}</Text>
    </Card>
  )
}

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {marginBottom: 4, fontSize: 16, lineHeight: 21, fontWeight: '600', color: colors.ink},
    text: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
