/*
 * Lays out the marks and loaders as plain samples, without state or handlers. The AI marks come
 * first, in default and explicit sizes, then three brand marks at each of three sizes, grouped by
 * size. The loaders follow, including the orb with reduced motion asked for explicitly.
 */
import {StyleSheet, View} from 'react-native'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {TandeoLoader} from '@/ui/loaders/TandeoLoader'
import {TandeoOrbLoader} from '@/ui/loaders/TandeoOrbLoader'
import {AIEmptyIcon} from '@/ui/marks/AIEmptyIcon'
import {AIIcon} from '@/ui/marks/AIIcon'
import {AIIconMini} from '@/ui/marks/AIIconMini'
import {BrandMark} from '@/ui/marks/BrandMark'

/** The app's marks in the sizes that screens use, and its loaders. */
export const MarksSection = () => (
  <View style={styles.section}>
    <View style={styles.row}>
      <AIIcon size={18} />
      <AIIcon />
      <AIIcon size={84} />
      <AIIconMini />
      <AIIconMini size={28} color="#E25F12" />
      <AIEmptyIcon size={92} />
    </View>
    <View style={styles.row}>
      {([14, 18, 20] as const).map(size => (
        <View key={size} style={styles.row}>
          <BrandMark name="google" size={size} />
          <BrandMark name="apple" size={size} />
          <BrandMark name="telegram" size={size} />
        </View>
      ))}
    </View>
    <View style={styles.row}>
      <TandeoOrbLoader size={20} />
      <TandeoOrbLoader />
      <TandeoOrbLoader reducedMotion />
    </View>
    <View style={styles.tab}>
      <TabLoadingState />
    </View>
    <View style={styles.screen}>
      <TandeoLoader />
    </View>
  </View>
)

/**
 * The section takes its height from its content, so a loader that stretches to fill its parent
 * would have nothing to fill. The boxes of 260 and 480 give the tab loader and the full loader a
 * definite height.
 */
const styles = StyleSheet.create({
  section: {gap: 24},
  row: {flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 16},
  tab: {height: 260},
  screen: {height: 480},
})
