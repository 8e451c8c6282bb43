/*
 * Centers the orb loader in the space a tab or list will fill and announces it as one progress
 * indicator. The orb itself is not accessible, so screen readers meet only the labelled container.
 */
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {tabOrbSize} from './sizes'
import {TandeoOrbLoader} from './TandeoOrbLoader'

interface TabLoadingStateProps {
  /** "list" replaces a list below its heading. */
  variant?: 'tab' | 'list' | 'compact'
}

/** Shown in a tab until its content is rendered. */
export function TabLoadingState({variant = 'tab'}: TabLoadingStateProps) {
  const {t} = useTranslation()
  // The orb is sized from the window, except in the compact variant, which leaves the size to the
  // loader.
  const {width, height} = useWindowDimensions()
  return (
    <View
      accessible
      role="progressbar"
      aria-label={t('common.loading')}
      aria-live="polite"
      aria-busy
      style={[styles.centred, variant === 'list' ? styles.list : styles.fill]}
    >
      <TandeoOrbLoader
        accessible={false}
        size={variant === 'compact' ? undefined : tabOrbSize(width, height)}
      />
    </View>
  )
}

/**
 * The list variant has a fixed height, so it doesn't depend on a parent with height to fill.
 */
const styles = StyleSheet.create({
  centred: {alignItems: 'center', justifyContent: 'center'},
  fill: {flex: 1},
  list: {height: 320},
})
