import type {Dispatch, ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {quickCreateCopy} from './copy'
import {EventDraftRow, NoteDraftRow, TaskDraftRow} from './DraftCards'
import type {EditedDraft} from './DraftEditors'
import type {DetectedDrafts, DraftsAction} from './detectedDrafts'

interface DraftSectionsProps {
  drafts: DetectedDrafts
  workspaces: readonly Workspace[]
  /** Set while the drafts are being created. */
  disabled: boolean
  change: Dispatch<DraftsAction>
  onEdit: (draft: EditedDraft) => void
}

/** Lists the drafts for review. */
export function DraftSections({
  drafts: {tasks, events, notes},
  workspaces,
  disabled,
  change,
  onEdit,
}: DraftSectionsProps) {
  const {tasks: tasksTitle, events: eventsTitle, notes: notesTitle} = quickCreateCopy
  return (
    <>
      <Section title={tasksTitle}>
        {tasks.map((detected, index) => (
          <TaskDraftRow
            key={detected.key}
            detected={detected}
            index={index}
            workspaces={workspaces}
            disabled={disabled}
            onSelect={isSelected => change({type: 'select', key: detected.key, isSelected})}
            onEdit={() => onEdit({kind: 'task', ...detected})}
            onRemove={() => change({type: 'remove', kind: 'task', key: detected.key})}
          />
        ))}
      </Section>
      <Section title={eventsTitle}>
        {events.map((detected, index) => (
          <EventDraftRow
            key={detected.key}
            detected={detected}
            index={index}
            workspaces={workspaces}
            disabled={disabled}
            onEdit={() => onEdit({kind: 'event', ...detected})}
            onRemove={() => change({type: 'remove', kind: 'event', key: detected.key})}
          />
        ))}
      </Section>
      <Section title={notesTitle}>
        {notes.map(detected => (
          <NoteDraftRow
            key={detected.key}
            detected={detected}
            disabled={disabled}
            onEdit={() => onEdit({kind: 'note', ...detected})}
            onRemove={() => change({type: 'remove', kind: 'note', key: detected.key})}
          />
        ))}
      </Section>
    </>
  )
}

function Section({title, children}: {title: string; children: readonly ReactNode[]}) {
  const styles = useThemedStyles(sectionStyles)
  if (children.length === 0) return null
  return (
    <View style={styles.section}>
      <Text accessibilityRole="header" style={styles.title}>
        {title}
      </Text>
      {children}
    </View>
  )
}

const sectionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    section: {gap: 10},
    title: {fontSize: 13, fontWeight: '600', color: colors.muted},
  })
