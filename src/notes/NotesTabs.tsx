/*
 * Draws the tab strip of the notes list by giving ListTabs a label, count, width share and
 * optional icon for each entry of NOTES_TABS.
 */
import {TandeoPinIcon} from '@/note-editor/TandeoPinIcon'
import {ListTabs} from '@/ui/listTools/ListTabs'
import {notesScreenCopy} from './copy'
import {NOTES_TABS, type NotesTab} from './feed'

/** The share of the remaining width that each tab gets in addition to its label's width. */
const SHARES: Readonly<Record<NotesTab, number>> = {all: 0.72, notes: 1, meetings: 1, pinned: 0.44}

interface NotesTabsProps {
  counts: Readonly<Record<NotesTab, number>>
  currentTab: NotesTab
  onSelectTab: (tab: NotesTab) => void
}

/**
 * Selection isn't kept here: currentTab and onSelectTab pass straight through in the spread, and
 * only counts is taken out to be split among the tabs.
 */
export const NotesTabs = ({counts, ...strip}: NotesTabsProps) => (
  <ListTabs
    {...strip}
    skipsFirstAnimation
    tabs={NOTES_TABS.map(value => ({
      value,
      label: notesScreenCopy.tabs[value],
      count: counts[value],
      share: SHARES[value],
      icon: value === 'pinned' ? pinIcon : undefined,
    }))}
  />
)

/**
 * Defined outside the component so that ListTabs gets the same function on every render.
 */
const pinIcon = ({color}: {color: string}) => <TandeoPinIcon size={15} color={color} />
