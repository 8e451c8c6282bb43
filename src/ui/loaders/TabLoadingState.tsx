import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {tabOrbSize} from './sizes'
import {TandeoOrbLoader} from './TandeoOrbLoader'

/** Stands in a tab until its content can be drawn. */
export function TabLoadingState({variant = 'tab'}: {variant?: 'tab' | 'compact'}) {
  const {t} = useTranslation()
  const {width, height} = useWindowDimensions()
  return (
    <View
      accessible
      role="progressbar"
      aria-label={t('common.loading')}
      aria-live="polite"
      aria-busy
      style={styles.fill}
    >
      <TandeoOrbLoader
        accessible={false}
        size={variant === 'tab' ? tabOrbSize(width, height) : undefined}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  fill: {flex: 1, alignItems: 'center', justifyContent: 'center'},
})
