/*
 * Draws the rows for members and for pending invitations in the sharing sheet. Both kinds fill the
 * same `Row` with a picture, two lines of text and the controls that the user may use. The
 * controls call `model.sharing`, which puts the ID of the changed entry into `model.state.busyId`;
 * the row with that ID is dimmed until the change and the reload after it have ended.
 */
import Crown from 'lucide-react-native/icons/crown'
import Mail from 'lucide-react-native/icons/mail'
import Trash2 from 'lucide-react-native/icons/trash-2'
import type {ReactNode} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {getInitials} from '@/people/taskAssignee'
import {Button} from '@/ui/kit/Button'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {hexToRgb} from '@/ui/theme/hexColors'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {sharingCopy} from './copy'
import type {ShareAccessInvite, ShareMember, ShareRole} from './shareAccess'
import type {AccessSharingModel} from './useAccessSharing'

const getRoleLabel = (role: ShareRole) => sharingCopy.roles[role]

interface MemberRowProps {
  member: ShareMember
  model: AccessSharingModel
}

/**
 * The initials come from the name, then the email, then a question mark; `||` also skips empty
 * strings. The user's own row is titled "you" in the wording of `sharingCopy`, and the email below
 * it still tells which account that is.
 */
export function MemberRow({member, model}: MemberRowProps) {
  const colors = useColors()
  const {userId, name, email, color} = member
  // Compares `member.id`, not `userId`, because `switchRole` and `remove` store `member.id` as the
  // busy ID.
  const isBusy = model.state.busyId === member.id
  // Holds the member's color only if `hexToRgb` can read it, and is falsy otherwise. The disc then
  // uses the theme's ink, and the initials switch from white to the background color to stay
  // legible in every theme.
  const ownColor = hexToRgb(color) && color
  return (
    <Row
      isBusy={isBusy}
      picture={
        <View style={[styles.disc, {backgroundColor: ownColor || colors.ink}]}>
          <Text
            maxFontSizeMultiplier={1}
            style={[styles.initials, {color: ownColor ? '#ffffff' : colors.background}]}
          >
            {getInitials(name || email || '?')}
          </Text>
        </View>
      }
      title={userId === model.userId ? sharingCopy.you : name}
      detail={email ?? sharingCopy.member}
    >
      <MemberRights member={member} model={model} isBusy={isBusy} />
    </Row>
  )
}

/**
 * The owner gets a badge whoever is looking, other members a plain label, or controls if the user
 * can manage access. The owner is checked first because `switchRole` and `remove` do nothing for
 * that role, so controls would have no effect.
 */
function MemberRights({member, model, isBusy}: MemberRowProps & {isBusy: boolean}) {
  const themed = useThemedStyles(rowStyles)
  const {amber, rose} = useColors()
  const {sharing, canManage} = model
  const label = getRoleLabel(member.role)
  if (member.role === 'owner') {
    return (
      <View style={themed.owner}>
        <Crown size={13} color={amber} />
        <Text style={themed.ownerText}>{label}</Text>
      </View>
    )
  }
  if (!canManage) return <Text style={themed.detail}>{label}</Text>
  // The button shows the current role and pressing it switches to the other one: an editor becomes
  // a viewer, anybody else an editor. The touch areas are 44 high in both cases, 34 + 5 + 5 for
  // the pill and 36 + 4 + 4 for the bin. The bin turns into a spinner during a role change too,
  // since both actions share the busy ID.
  return (
    <>
      <Button
        tone="outline"
        label={label}
        accessibilityLabel={`${member.name}: ${label}`}
        disabled={isBusy}
        hitSlop={{top: 5, bottom: 5}}
        onPress={() => void sharing.switchRole(member)}
        style={styles.pill}
        labelStyle={styles.pillText}
      />
      <Pressable
        role="button"
        accessibilityLabel={sharingCopy.removeMember(member.name)}
        disabled={isBusy}
        hitSlop={4}
        onPress={() => void sharing.remove(member)}
        style={({pressed}) => [styles.remove, pressed && styles.pressed]}
      >
        {isBusy ? (
          <ActivityIndicator size="small" color={rose} />
        ) : (
          <Trash2 size={17} color={rose} />
        )}
      </Pressable>
    </>
  )
}

interface InvitationRowProps {
  invite: ShareAccessInvite
  model: AccessSharingModel
}

/** An invitation that nobody has accepted yet. */
export function InvitationRow({invite, model}: InvitationRowProps) {
  const themed = useThemedStyles(rowStyles)
  const {muted, rose} = useColors()
  // `revoke` stores the invitation's own ID, in the same field that is used for members. An
  // invitation created as a link has no email, so its title falls back to a general wording.
  const isBusy = model.state.busyId === invite.id
  return (
    <Row
      isBusy={isBusy}
      picture={
        <View style={[styles.disc, themed.mail]}>
          <Mail size={17} color={muted} />
        </View>
      }
      title={invite.email ?? sharingCopy.inviteLink}
      detail={getRoleLabel(invite.role)}
    >
      {model.canManage && (
        <Button
          tone="outline"
          label={sharingCopy.revoke}
          accessibilityLabel={sharingCopy.revokeInvite}
          ink={rose}
          loading={isBusy}
          hitSlop={{top: 5, bottom: 5}}
          onPress={() => void model.sharing.revoke(invite)}
          style={styles.pill}
          labelStyle={styles.pillText}
        />
      )}
    </Row>
  )
}

interface RowProps {
  isBusy: boolean
  picture: ReactNode
  title: string
  detail: string
  children: ReactNode
}

/**
 * Lays out the picture, the words and the controls. The controls are direct children of the row,
 * not wrapped in a view, so that each takes part in its gaps and wrapping.
 */
function Row({isBusy, picture, title, detail, children}: RowProps) {
  const themed = useThemedStyles(rowStyles)
  // With large text, the words ask for 150 instead of shrinking towards 0. Together with the disc
  // of 38 and a gap of 10 that makes 198, and controls that don't fit into the rest of the width
  // move to the next line, aligned to the end.
  const isLarge = useLargeText()
  return (
    <View
      {...labeledGroupProps(title)}
      style={[styles.row, isLarge && styles.largeRow, isBusy && styles.busy]}
    >
      {picture}
      <View style={[styles.words, isLarge && styles.largeWords]}>
        <TruncatedText numberOfLines={1} style={themed.name}>
          {title}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={themed.detail}>
          {detail}
        </TruncatedText>
      </View>
      {children}
    </View>
  )
}

/**
 * The disc has a fixed size of 38, which is why its initials don't grow with the system's text
 * size. `largeWords` has to come after `words` in the style array.
 */
const styles = StyleSheet.create({
  row: {minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 10},
  // With large text, the role wraps below a long name.
  largeRow: {flexWrap: 'wrap', justifyContent: 'flex-end', paddingVertical: 4},
  largeWords: {flexBasis: 150},
  busy: {opacity: 0.55},
  pressed: {opacity: 0.72},
  disc: {width: 38, height: 38, borderRadius: 19, alignItems: 'center', justifyContent: 'center'},
  initials: {fontSize: 13, fontWeight: '600'},
  words: {flex: 1, minWidth: 0, gap: 1},
  pill: {minHeight: 34, paddingHorizontal: 12, paddingVertical: 0, borderRadius: radii.round},
  pillText: {fontSize: 13, fontWeight: '500'},
  remove: {width: 36, height: 36, alignItems: 'center', justifyContent: 'center'},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    mail: {backgroundColor: colors.cream},
    name: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    detail: {fontSize: 13, lineHeight: 18, color: colors.muted},
    owner: {
      minHeight: 26,
      paddingHorizontal: 10,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
      borderRadius: radii.round,
      backgroundColor: colors.amberSoft,
    },
    ownerText: {fontSize: 12, lineHeight: 16, fontWeight: '600', color: colors.amber},
  })
