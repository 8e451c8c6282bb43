import FileText from 'lucide-react-native/icons/file-text'
import Users from 'lucide-react-native/icons/users'
import {ActivityIndicator, ScrollView, StyleSheet, View} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TITLE_MAX_FONT_SCALE} from '@/ui/useLargeText'
import {sharingCopy} from './sharing/copy'
import {type InviteLinkModel, useInviteLink} from './sharing/useInviteLink'

/** The screen behind an invite link to a note or workspace. It also opens for users who aren't signed in. */
export function InviteLinkScreen() {
  const styles = useThemedStyles(screenStyles)
  const model = useInviteLink()
  const {invite, error} = model
  const {title, text} = getTexts(model)
  return (
    <SafeAreaView style={styles.screen}>
      <ScrollView contentContainerStyle={styles.page}>
        <View style={styles.column}>
          <Picture model={model} />
          <TruncatedText
            accessibilityRole="header"
            maxFontSizeMultiplier={TITLE_MAX_FONT_SCALE}
            style={styles.title}
          >
            {title}
          </TruncatedText>
          <Text style={styles.text}>{text}</Text>
          {invite?.role && (
            <Text style={styles.role}>{sharingCopy.inviteScreen.role(invite.role)}</Text>
          )}
          {error !== null && (
            <Text role="alert" style={styles.error}>
              {error}
            </Text>
          )}
          <Actions model={model} />
        </View>
      </ScrollView>
    </SafeAreaView>
  )
}

function getTexts({token, invite, isSignedIn, isLocked}: InviteLinkModel) {
  const copy = sharingCopy.inviteScreen
  if (!token) return {title: copy.invalidTitle, text: copy.invalidText}
  if (invite?.status === 'accepted') return {title: copy.acceptedTitle, text: copy.acceptedText}
  if (invite?.status === 'revoked' || invite?.status === 'expired') {
    return {title: copy.unavailableTitle, text: copy.unavailable}
  }
  const title = invite?.resource.title ?? copy.title
  if (isLocked) return {title, text: copy.lockedText}
  if (!isSignedIn) return {title, text: copy.signInText}
  return {title, text: invite?.resource.kind === 'note' ? copy.noteText : copy.workspaceText}
}

function Picture({model}: {model: InviteLinkModel}) {
  const styles = useThemedStyles(screenStyles)
  const {ink} = useColors()
  const Icon = model.invite?.resource.kind === 'note' ? FileText : Users
  return (
    <View style={styles.picture}>
      {model.isBusy ? <ActivityIndicator color={ink} /> : <Icon size={28} color={ink} />}
    </View>
  )
}

function Actions({model}: {model: InviteLinkModel}) {
  const styles = useThemedStyles(screenStyles)
  const {muted} = useColors()
  const {token, phase, invite, isBusy, isLocked, isAccepting} = model
  const isSignedIn = model.isSignedIn && !isLocked
  const copy = sharingCopy.inviteScreen
  const canAccept = !['accepted', 'revoked', 'expired'].includes(invite?.status ?? '')
  return (
    <View style={styles.actions}>
      {isBusy && <ActivityIndicator color={muted} />}
      {isLocked && token !== '' && (
        <PrimaryButton label={copy.unlock} onPress={() => void model.unlock()} />
      )}
      {!isBusy && !isLocked && !isSignedIn && token !== '' && (
        <PrimaryButton label={copy.signIn} onPress={() => void model.signIn()} />
      )}
      {!isBusy && isSignedIn && phase === 'error' && (
        <PrimaryButton label={copy.tryAgain} onPress={() => void model.load()} />
      )}
      {!isBusy && isSignedIn && phase === 'ready' && canAccept && (
        <PrimaryButton
          label={isAccepting ? '' : copy.accept}
          accessibilityLabel={copy.accept}
          loading={isAccepting}
          onPress={() => void model.accept()}
        />
      )}
      {!isBusy && isSignedIn && invite?.status === 'accepted' && (
        <PrimaryButton
          icon="checkmark-circle-outline"
          label={copy.openResource}
          onPress={model.open}
        />
      )}
      <PrimaryButton variant="outline" label={copy.cancel} onPress={model.leave} />
    </View>
  )
}

const screenStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: {flex: 1, backgroundColor: colors.background},
    page: {flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 24},
    column: {width: '100%', maxWidth: 430, alignItems: 'center', gap: 10},
    picture: {
      width: 64,
      height: 64,
      marginBottom: 8,
      borderRadius: 22,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    title: {
      fontSize: 24,
      lineHeight: 30,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    text: {fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.muted},
    role: {fontSize: 14, lineHeight: 19, fontWeight: '500', color: colors.text},
    error: {fontSize: 14, lineHeight: 19, textAlign: 'center', color: colors.rose},
    actions: {alignSelf: 'stretch', marginTop: 14, gap: 10},
  })
