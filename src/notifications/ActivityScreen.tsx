/*
 * Shows two panels under one tab bar and switches between them by hiding, not unmounting. `tab`
 * says which panel is visible, while `hasTrash` says whether the trash has been mounted at all; it
 * goes from false to true once and isn't reset.
 */
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {ListTabs} from '@/ui/listTools/ListTabs'
import {ActivityLiveScreen} from './activity/ActivityLiveScreen'
import {HUB_WIDTH} from './hub/hubWidth'
import {trashCopy} from './trash/copy'
import {TrashView} from './trash/TrashView'

type HubTab = 'activity' | 'trash'

/** Shows the activity feed and the trash as two tabs. */
export function ActivityScreen() {
  const [tab, setTab] = useState<HubTab>('activity')
  // The trash is mounted when it is first opened. After that, both tabs stay mounted and keep their
  // scroll position.
  const [hasTrash, setHasTrash] = useState(false)
  const {tabs} = trashCopy
  // Both updates happen in one handler, so React renders them together and the trash appears on
  // the first press. Going back to the activity tab leaves `hasTrash` true, which is what keeps
  // the trash mounted.
  const select = (next: HubTab) => {
    setTab(next)
    if (next === 'trash') setHasTrash(true)
  }
  return (
    <SafeAreaView edges={['top', 'left', 'right']} style={styles.screen}>
      <View style={styles.tabs}>
        <ListTabs
          tabs={[
            {
              value: 'activity',
              label: tabs.activity,
              accessibilityLabel: tabs.activityA11y,
              testID: 'activity-primary-tab',
              share: 1,
            },
            {
              value: 'trash',
              label: tabs.trash,
              accessibilityLabel: tabs.trashA11y,
              testID: 'trash-primary-tab',
              share: 1,
            },
          ]}
          currentTab={tab}
          onSelectTab={select}
          inactiveTone="muted"
          evenly
          skipsFirstAnimation
        />
      </View>
      <View style={[styles.panel, tab !== 'activity' && styles.hidden]}>
        <ActivityLiveScreen />
      </View>
      {hasTrash && (
        <View style={[styles.panel, tab !== 'trash' && styles.hidden]}>
          <TrashView />
        </View>
      )}
    </SafeAreaView>
  )
}

/**
 * `hidden` follows `panel` in the style arrays. It takes a panel out of the layout, so the visible
 * one fills the space below the tabs, while its components keep their state.
 */
const styles = StyleSheet.create({
  screen: {flex: 1},
  tabs: {
    width: '100%',
    maxWidth: HUB_WIDTH,
    alignSelf: 'center',
    paddingHorizontal: 8,
    paddingTop: 8,
    paddingBottom: 4,
  },
  panel: {flex: 1},
  hidden: {display: 'none'},
})
