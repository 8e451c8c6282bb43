/*
 * Draws the bottom sheet in which a user sees who has access to one note or workspace and, with
 * the right to manage it, changes that. `AccessShareSheet` gets one model from `useAccessSharing`
 * and hands it to the invitation card, the member list and the pending invitations, so they read
 * the same state and send their actions to the same object. The components here keep no state of
 * their own: a change shows up once the model's access list has been loaded again.
 */
import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import Link from 'lucide-react-native/icons/link'
import Users from 'lucide-react-native/icons/users'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheet} from '@/ui/BottomSheet'
import {CountedHeading} from '@/ui/kit/CountedHeading'
import {StatusBanner} from '@/ui/kit/StatusBanner'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {sharingCopy} from './copy'
import {InvitationCard} from './InvitationCard'
import {InvitationRow, MemberRow} from './PeopleRows'
import type {ShareAccess} from './shareAccess'
import type {ShareKind} from './shareApi'
import {type AccessSharingModel, useAccessSharing} from './useAccessSharing'

export interface AccessShareSheetProps {
  visible: boolean
  kind: ShareKind
  resourceId: string
  resourceTitle: string
  ownerId?: string
  /** Whether the user can manage access, if that is known before the service has answered. */
  canManage?: boolean
  /** Called when the sheet has closed. */
  onClose: () => void
  /** Called whenever the access list was loaded, including after a change. */
  onAccessLoaded?: (access: ShareAccess) => void
  /** Called after the user has changed access in this sheet. */
  onAccessChanged?: (access: ShareAccess) => void
  /**
   * `createAccessSharing` calls its callback of this name when loading the access list fails. A
   * failed background refresh is swallowed, and a refused change is shown as an error in the sheet
   * instead.
   */
  onAccessFailed?: (error: unknown) => void
}

/**
 * Kept outside the component so that each render passes the same array instead of a new one.
 */
const SNAP_POINTS = ['92%']

/** Shows who has access to a note or workspace, and invites others. */
export function AccessShareSheet({resourceTitle, onClose, ...resource}: AccessShareSheetProps) {
  // `resource` still holds everything except the title and `onClose`, so the hook receives the
  // identifiers, the known permissions and the access callbacks in one object.
  const {visible, kind} = resource
  const model = useAccessSharing(resource)
  const {bottom} = useSafeAreaInsets()
  // The two are independent and each has its own banner. Starting an action clears the error,
  // while a notice can stay until another one replaces it, a new invitation starts or the sheet is
  // opened again.
  const {error, notice} = model.state
  return (
    <BottomSheet
      visible={visible}
      title={sharingCopy.share}
      snapPoints={SNAP_POINTS}
      onClose={onClose}
      // A sheet that was reopened during its closing animation stays open.
      onDismissed={() => {
        if (!visible) onClose()
      }}
      testID="share-access"
    >
      <BottomSheetScrollView
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, {paddingBottom: bottom + 24}]}
      >
        <Header kind={kind} title={resourceTitle} />
        {model.canManage && <InvitationCard model={model} />}
        {error !== null && <StatusBanner tone="error" text={error} />}
        {notice !== null && <StatusBanner tone="notice" text={notice} />}
        <Members model={model} />
        <PendingInvitations model={model} kind={kind} />
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

/**
 * Names the resource that is being shared. `kind` also serves as the key of its wording in
 * `sharingCopy`, so a new kind needs an entry there. The title falls back with `||`, because an
 * untitled resource can have an empty string rather than null.
 */
function Header({kind, title}: {kind: ShareKind; title: string}) {
  const themed = useThemedStyles(sheetStyles)
  const {ink} = useColors()
  const Icon = kind === 'note' ? Link : Users
  return (
    <>
      <Text accessibilityRole="header" style={themed.title}>
        {sharingCopy.share}
      </Text>
      <View style={styles.resource}>
        <View style={themed.resourceIcon}>
          <Icon size={20} color={ink} />
        </View>
        <View style={styles.words}>
          <Text style={themed.kind}>{sharingCopy[kind]}</Text>
          <TruncatedText numberOfLines={2} style={themed.resourceTitle}>
            {title || sharingCopy.untitled}
          </TruncatedText>
        </View>
      </View>
    </>
  )
}

/**
 * Loading replaces the rows with a spinner, also during the reload after a change. The previous
 * access list stays in the state meanwhile, so with three members the heading keeps counting 3. A
 * background refresh doesn't set `isLoading` and leaves the rows in place.
 */
function Members({model}: {model: AccessSharingModel}) {
  const themed = useThemedStyles(sheetStyles)
  const {muted} = useColors()
  const {access, isLoading} = model.state
  // Before the first answer, or if it failed, there is no access list and the count is 0. The hint
  // about missing members checks `access` as well, so that a failed load isn't presented as an
  // empty list.
  const members = access?.members ?? []
  return (
    <View style={styles.section}>
      <CountedHeading text={sharingCopy.peopleWithAccess} count={members.length} />
      {isLoading && (
        <View role="status" style={styles.loading}>
          <ActivityIndicator size="small" color={muted} />
          <Text style={themed.hint}>{sharingCopy.loadingMembers}</Text>
        </View>
      )}
      {!isLoading && access && members.length === 0 && (
        <Text style={themed.hint}>{sharingCopy.noMembers}</Text>
      )}
      {!isLoading &&
        members.map(member => <MemberRow key={member.userId} member={member} model={model} />)}
    </View>
  )
}

function PendingInvitations({model, kind}: {model: AccessSharingModel; kind: ShareKind}) {
  const {state, canManage} = model
  // All members of a workspace see its pending invitations. Those of a note are only visible to users who can manage
  // its access.
  const isShown = canManage || kind === 'workspace'
  // The list can also hold invitations with another status, such as revoked ones. Of three
  // invitations with one pending, one row is shown and the heading counts 1.
  const pending = (state.access?.invites ?? []).filter(({status}) => status === 'pending')
  // Returning null leaves out the heading too, so an empty section doesn't add a gap to the sheet.
  if (!isShown || pending.length === 0) return null
  return (
    <View style={styles.section}>
      <CountedHeading text={sharingCopy.pending} count={pending.length} />
      {pending.map(invite => (
        <InvitationRow key={invite.id} invite={invite} model={model} />
      ))}
    </View>
  )
}

/**
 * These styles don't depend on the theme and are created once. `minWidth: 0` together with `flex:
 * 1` lets the words shrink beside the icon, so that a long title is cut off instead of widening
 * the row.
 */
const styles = StyleSheet.create({
  content: {paddingHorizontal: 16, paddingTop: 4, gap: 16},
  resource: {flexDirection: 'row', alignItems: 'center', gap: 12},
  words: {flex: 1, minWidth: 0, gap: 2},
  section: {gap: 8},
  loading: {minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 10},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 22, lineHeight: 28, fontWeight: '600', color: colors.ink},
    resourceIcon: {
      width: 44,
      height: 44,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    kind: {
      fontSize: 11,
      lineHeight: 15,
      fontWeight: '600',
      letterSpacing: 0.6,
      textTransform: 'uppercase',
      color: colors.muted,
    },
    resourceTitle: {fontSize: 16, lineHeight: 21, fontWeight: '600', color: colors.ink},
    hint: {fontSize: 14, lineHeight: 19, color: colors.muted},
  })
