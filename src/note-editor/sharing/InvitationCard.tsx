/*
 * Draws the form that creates an invitation, and below it the link of the invitation created last.
 * The form is fully controlled: the address and the role come from `model.state`, and typing or
 * choosing goes back through `model.sharing`. The button and the keyboard's submit key both call
 * `sharing.invite()`, which decides by the typed address whether an email invitation or a plain
 * link is created. Errors and notices aren't shown here but by the sheet around the card.
 */
import Check from 'lucide-react-native/icons/check'
import Copy from 'lucide-react-native/icons/copy'
import Eye from 'lucide-react-native/icons/eye'
import Link from 'lucide-react-native/icons/link'
import Mail from 'lucide-react-native/icons/mail'
import UserPen from 'lucide-react-native/icons/user-pen'
import {Pressable, StyleSheet, View} from 'react-native'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {sharingCopy} from './copy'
import type {InvitedRole} from './shareApi'
import type {AccessSharingModel} from './useAccessSharing'

/**
 * The order is the order on the screen. `as const` keeps the literal types: without it, `role` and
 * `hint` would widen to `string` and no longer fit the props of `RoleOption`, into which each
 * entry is spread.
 */
const ROLES = [
  {role: 'editor', Icon: UserPen, hint: 'editorHint'},
  {role: 'viewer', Icon: Eye, hint: 'viewerHint'},
] as const

/**
 * The sheet shows this card only while the user can manage access, and `sharing.invite` checks
 * that again. It also ignores a call while an invitation is being created, so submitting from the
 * keyboard right after pressing the button doesn't send a second request. The field stays editable
 * in the meantime, and text changed during the request is kept for the next invitation.
 */
export function InvitationCard({model}: {model: AccessSharingModel}) {
  const themed = useThemedStyles(cardStyles)
  const {muted, faint} = useColors()
  const {state, sharing} = model
  // `invite` is the invitation created last since the sheet was opened, not one for the address in
  // the field. Its link therefore stays visible while the next address is typed. The link card
  // needs an `inviteUrl`, so an invitation without one shows no card.
  const {email, isCreating, invite} = state
  // Trims as `sharing.invite` does, so that the label matches what pressing will do. Three spaces
  // count as no address and offer a link, while "ben@" already offers to send an invitation;
  // whether the address is valid is only checked on pressing.
  const getButtonLabel = () => {
    if (isCreating) return sharingCopy.creating
    return email.trim() ? sharingCopy.sendInvite : sharingCopy.createLink
  }
  return (
    <View style={themed.card}>
      <Text accessibilityRole="header" style={themed.heading}>
        {sharingCopy.invite}
      </Text>
      <View style={themed.field}>
        <Mail size={18} color={muted} style={styles.fieldIcon} />
        <BottomSheetTextInput
          accessibilityLabel={sharingCopy.emailPlaceholder}
          value={email}
          onChangeText={sharing.typeEmail}
          placeholder={sharingCopy.emailPlaceholder}
          placeholderTextColor={faint}
          keyboardType="email-address"
          autoCapitalize="none"
          autoCorrect={false}
          onSubmitEditing={() => void sharing.invite()}
          style={themed.input}
        />
      </View>
      <View role="radiogroup" aria-label={sharingCopy.invite} style={styles.roles}>
        {ROLES.map(option => (
          <RoleOption
            key={option.role}
            {...option}
            selected={state.role === option.role}
            onPress={() => sharing.setRole(option.role)}
          />
        ))}
      </View>
      <PrimaryButton
        label={getButtonLabel()}
        loading={isCreating}
        onPress={() => void sharing.invite()}
      />
      {invite?.inviteUrl && (
        <LinkCard url={invite.inviteUrl} onPress={() => void sharing.shareLink()} />
      )}
    </View>
  )
}

/**
 * `role` and `hint` are both keys of `sharingCopy.roles`, one for the label and one for the
 * explanation below it.
 */
interface RoleOptionProps {
  role: InvitedRole
  Icon: typeof Eye
  hint: 'editorHint' | 'viewerHint'
  selected: boolean
  onPress: () => void
}

/**
 * One choice of the radio group. The selection is exposed through `aria-checked` as well as by
 * colors and a check mark. In the style array later entries win, so `selected` has to follow
 * `role` to replace its border color.
 */
function RoleOption({role, Icon, hint, selected, onPress}: RoleOptionProps) {
  const themed = useThemedStyles(cardStyles)
  const colors = useColors()
  return (
    <Pressable
      role="radio"
      aria-checked={selected}
      onPress={onPress}
      style={({pressed}) => [themed.role, selected && themed.selected, pressed && styles.pressed]}
    >
      <View style={[themed.roleIcon, selected && {backgroundColor: colors.selectedFill}]}>
        <Icon size={17} color={selected ? colors.selectedInk : colors.muted} />
      </View>
      <View style={styles.words}>
        <Text style={themed.label}>{sharingCopy.roles[role]}</Text>
        <Text style={themed.hint}>{sharingCopy.roles[hint]}</Text>
      </View>
      {selected && <Check size={18} color={colors.ink} />}
    </Pressable>
  )
}

/**
 * The whole card is one button that leads to `sharing.shareLink`. That method takes the address
 * from the state, so the two-line limit shortens only what is displayed, not what is shared.
 */
function LinkCard({url, onPress}: {url: string; onPress: () => void}) {
  const themed = useThemedStyles(cardStyles)
  const {green, muted} = useColors()
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({pressed}) => [themed.link, pressed && styles.pressed]}
    >
      <View style={styles.linkHead}>
        <Link size={16} color={green} />
        <Text style={[themed.label, styles.words]}>{sharingCopy.linkCreated}</Text>
        <Copy size={16} color={muted} />
      </View>
      <Text numberOfLines={2} style={themed.url}>
        {url}
      </Text>
      <Text style={themed.hint}>{sharingCopy.tapToCopy}</Text>
    </Pressable>
  )
}

/**
 * The icon starts at 12 and is 18 wide, so it ends at 30. The input's left padding of 38 leaves 8
 * between the icon and the text; change these values together. `pointerEvents: 'none'` lets a tap
 * on the icon reach the input beneath it.
 */
const styles = StyleSheet.create({
  // Overlaps the text field, so that the field's focus ring surrounds both.
  fieldIcon: {position: 'absolute', left: 12, zIndex: 1, pointerEvents: 'none'},
  roles: {gap: 8},
  words: {flex: 1, minWidth: 0},
  linkHead: {flexDirection: 'row', alignItems: 'center', gap: 8},
  pressed: {opacity: 0.72},
})

/**
 * `roleIcon` is a circle because its radius of 17 is half of its size of 34. The field and its
 * input share one radius so that their corners coincide.
 */
const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 14,
      gap: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    heading: {fontSize: 17, lineHeight: 22, fontWeight: '600', color: colors.ink},
    field: {
      justifyContent: 'center',
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
    },
    input: {
      minHeight: 44,
      paddingLeft: 38,
      paddingRight: 12,
      borderRadius: radii.md,
      fontSize: 14,
      color: colors.ink,
    },
    role: {
      minHeight: 56,
      paddingHorizontal: 12,
      paddingVertical: 8,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
    },
    selected: {borderColor: colors.ink, backgroundColor: colors.cream},
    roleIcon: {
      width: 34,
      height: 34,
      borderRadius: 17,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    label: {fontSize: 14, lineHeight: 19, fontWeight: '500', color: colors.ink},
    hint: {fontSize: 13, lineHeight: 18, color: colors.muted},
    link: {padding: 12, gap: 4, borderRadius: radii.md, backgroundColor: colors.greenSoft},
    url: {fontSize: 13, lineHeight: 18, color: colors.text},
  })
