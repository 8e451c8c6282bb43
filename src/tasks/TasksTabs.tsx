/*
 * Draws the tab strip by turning `TASK_TABS` into items for ListTabs, each with a translated
 * label, a count and a width share. The current tab and the press handler pass through unchanged.
 * Only `completed` has an icon, a checkbox that is filled while its tab is active.
 */
import Check from 'lucide-react-native/icons/check'
import {StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {ListTabs} from '@/ui/listTools/ListTabs'
import {useColors} from '@/ui/theme/ThemeProvider'
import {TASK_TABS, type TaskTab} from './constants'

/** The share of the remaining width that each tab gets in addition to its label's width. */
const SHARES: Readonly<Record<TaskTab, number>> = {
  all: 0.72,
  today: 1,
  upcoming: 1.45,
  completed: 0.44,
}

interface TasksTabsProps {
  /**
   * Needs a count for each tab. Like `SHARES`, it is a Record over `TaskTab`, so a new tab doesn't
   * compile until it has an entry.
   */
  counts: Readonly<Record<TaskTab, number>>
  currentTab: TaskTab
  onSelectTab: (tab: TaskTab) => void
}

export function TasksTabs({counts, ...strip}: TasksTabsProps) {
  const {t} = useTranslation()
  return (
    <ListTabs
      {...strip}
      tabs={TASK_TABS.map(({value, labelKey}) => ({
        value,
        label: t(labelKey),
        count: counts[value],
        share: SHARES[value],
        icon: value === 'completed' ? checkBox : undefined,
      }))}
    />
  )
}

/**
 * Defined outside the component, so that `icon` is the same function on each render.
 */
const checkBox = (tab: {active: boolean; color: string}) => <CheckBox {...tab} />

function CheckBox({active, color}: {active: boolean; color: string}) {
  const {ink} = useColors()
  return (
    <View style={[styles.box, {borderColor: ink}, active && {backgroundColor: ink}]}>
      <Check size={13} strokeWidth={2.6} color={color} />
    </View>
  )
}

const styles = StyleSheet.create({
  box: {
    width: 19,
    height: 19,
    borderRadius: 6,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
})
