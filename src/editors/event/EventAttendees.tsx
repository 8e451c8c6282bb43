import Users from 'lucide-react-native/icons/users'
import X from 'lucide-react-native/icons/x'
import {Pressable, StyleSheet, View} from 'react-native'
import type {WorkspaceMember} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {PeopleList, PersonRow} from '@/people/PersonRow'
import {getPersonName, getRoleLabel} from '@/people/taskAssignee'
import {TaskAssigneeAvatar} from '@/people/TaskAssigneeAvatar'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface AttendeesProps {
  members: readonly WorkspaceMember[]
  /** In the order of selection. They may include users who aren't members. */
  selectedAttendeeIds: readonly string[]
}

interface EventAttendeesPopoverProps extends AttendeesProps {
  onClear: () => void
  onToggleAttendee: (member: WorkspaceMember) => void
}

/** Selects the event's attendees from the members of the workspace. */
export function EventAttendeesPopover({
  members,
  selectedAttendeeIds,
  onClear,
  onToggleAttendee,
}: EventAttendeesPopoverProps) {
  const themed = useThemedStyles(popoverStyles)
  const colors = useColors()
  const {t} = useTranslation()
  return (
    <View style={themed.card}>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={themed.title}>
          {t('attendees.title')}
        </Text>
        {selectedAttendeeIds.length > 0 && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t('attendees.clearAll')}
            hitSlop={10}
            onPress={onClear}
            style={({pressed}) => [styles.clear, pressed && styles.pressed]}
          >
            <X size={12} color={colors.amber} />
            <Text style={themed.clearLabel}>{t('common.clear')}</Text>
          </Pressable>
        )}
      </View>
      <PeopleList>
        {members.map(member => {
          const {userId, user, role} = member
          const name = getPersonName(user, userId)
          return (
            <PersonRow
              key={userId}
              picture={<TaskAssigneeAvatar user={user} fallback={userId} size={30} />}
              title={name}
              subtitle={getRoleLabel(role)}
              label={t('attendees.attendee', {name})}
              selected={selectedAttendeeIds.includes(userId)}
              onPress={() => onToggleAttendee(member)}
            />
          )
        })}
      </PeopleList>
    </View>
  )
}

const SHOWN = 2

/** Shows the avatars of the first attendees and the number of the others. */
export function EventAttendeeAvatarStack({members, selectedAttendeeIds}: AttendeesProps) {
  const colors = useColors()
  const chosen = selectedAttendeeIds.flatMap(id => members.find(({userId}) => userId === id) ?? [])
  if (chosen.length === 0) return <Users size={16} color={colors.text} />
  return (
    <View style={styles.stack}>
      {chosen.slice(0, SHOWN).map(({userId, user}, place) => (
        <View
          key={userId}
          style={
            place > 0 ? styles.beneath : [styles.first, {boxShadow: `0 0 0 1.5px ${colors.cream}`}]
          }
        >
          <TaskAssigneeAvatar user={user} fallback={userId} size={22} />
        </View>
      ))}
      {chosen.length > SHOWN && (
        <Text style={[styles.more, {color: colors.muted}]}>+{chosen.length - SHOWN}</Text>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  header: {
    paddingHorizontal: 8,
    paddingTop: 4,
    paddingBottom: 8,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  clear: {flexDirection: 'row', alignItems: 'center', gap: 3},
  pressed: {opacity: 0.7},
  stack: {flexDirection: 'row', alignItems: 'center'},
  first: {zIndex: 1, borderRadius: 11},
  beneath: {marginLeft: -6},
  more: {marginLeft: 4, fontSize: 11},
})

const popoverStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), maxWidth: '100%', maxHeight: 320, overflow: 'hidden'},
    title: {fontSize: 11, fontWeight: '600', textTransform: 'uppercase', color: colors.muted},
    clearLabel: {fontSize: 12, fontWeight: '500', color: colors.amber},
  })
