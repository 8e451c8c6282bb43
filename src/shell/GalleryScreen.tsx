import {StyleSheet, View} from 'react-native'
import {Screen} from '@/ui/kit/Screen'
import {SectionHeader} from '@/ui/kit/SectionHeader'
import {SegmentedControl} from '@/ui/kit/SegmentedControl'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {gallerySections} from './gallery/sections'

const reload = () => new Promise(resolve => setTimeout(resolve, 1500))

/** Every shared component in every state. For developers, so it speaks English only. */
export function GalleryScreen() {
  const {preference, setPreference} = useTheme()
  return (
    <Screen title="Gallery" subtitle="Pull down to refresh" {...usePullRefresh(reload)}>
      <View style={styles.theme}>
        <SegmentedControl
          accessibilityLabel="Theme"
          value={preference}
          onChange={setPreference}
          options={[
            {value: 'light', label: 'Light'},
            {value: 'dark', label: 'Dark'},
            {value: 'system', label: 'System'},
          ]}
        />
      </View>
      {gallerySections.map(({title, Section}) => (
        <View key={title} style={styles.section}>
          <SectionHeader title={title} />
          <Section />
        </View>
      ))}
    </Screen>
  )
}

const styles = StyleSheet.create({section: {marginTop: 24}, theme: {marginTop: 12}})
