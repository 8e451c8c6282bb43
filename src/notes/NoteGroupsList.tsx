/*
 * Draws notes grouped by day as one flat list. buildNoteRows turns the groups into rows, the kind
 * of each row decides between a day heading and a note card, and TabScreenList lays them out with
 * the caller's header, placeholder and pull-to-refresh.
 */
import {useMemo} from 'react'
import {StyleSheet, View} from 'react-native'
import {GroupHeading} from '@/ui/listTools/GroupHeading'
import {TabScreenList, type TabScreenListFrame} from '@/ui/listTools/TabScreenList'
import {NoteListCard, type NoteListCardProps} from './card/NoteListCard'
import type {NoteDayGroup} from './feed'
import {buildNoteRows, type NoteRow} from './listRows'

interface NoteGroupsListProps
  extends
    TabScreenListFrame,
    Pick<
      NoteListCardProps,
      'workspaces' | 'onDeleteNote' | 'onOpenNote' | 'onPinNote' | 'onMoveNoteToWorkspace'
    > {
  groups: readonly NoteDayGroup[]
}

export function NoteGroupsList({
  groups,
  header,
  placeholder,
  pullRefresh,
  ...card
}: NoteGroupsListProps) {
  // Rows are rebuilt only when groups is a different array, so a caller should pass the same one
  // while nothing has changed.
  const rows = useMemo(() => buildNoteRows(groups), [groups])
  return (
    <TabScreenList
      rows={rows}
      typeOf={typeOf}
      header={header}
      placeholder={placeholder}
      pullRefresh={pullRefresh}
      renderRow={row =>
        row.kind === 'day' ? (
          <GroupHeading label={row.label} count={row.count} isFirst={row.isFirst} />
        ) : (
          <View style={styles.card}>
            <NoteListCard note={row.note} {...card} />
          </View>
        )
      }
    />
  )
}

const typeOf = ({kind}: NoteRow) => kind

const styles = StyleSheet.create({card: {paddingBottom: 10}})
