import Mail from 'lucide-react-native/icons/mail'
import User from 'lucide-react-native/icons/user'
import UserRound from 'lucide-react-native/icons/user-round'
import {useState} from 'react'
import {ActivityIndicator, Image, StyleSheet, View} from 'react-native'
import {ConfirmDialog} from '@/ui/ConfirmDialog'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {DialogField} from '../controls/DialogField'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import type {UserPanelProps} from './userPanelProps'
import {useAvatarUpload} from './useAvatarUpload'
import {useNameDialog} from './useNameDialog'

export function ProfilePanel(props: UserPanelProps) {
  const {user} = props
  const {muted} = useColors()
  const name = useNameDialog(props)
  const avatar = useAvatarUpload(props)
  const {groups, misc, profileFields, values} = settingsCopy
  return (
    <>
      <ProfileCard user={user} />
      <SettingsGroup title={groups.profileDetails}>
        <SettingsRow
          icon={User}
          title={profileFields.name}
          value={user?.name || values.empty}
          onPress={name.open}
        />
        <SettingsRow icon={Mail} title={profileFields.email} value={user?.email || values.empty} />
        <SettingsRow
          icon={UserRound}
          title={profileFields.avatar}
          value={user?.avatarUrl ? values.added : values.empty}
          mark={avatar.isUploading ? <ActivityIndicator size="small" color={muted} /> : undefined}
          disabled={avatar.isUploading}
          onPress={() => void avatar.choose()}
        />
      </SettingsGroup>
      <ConfirmDialog
        visible={name.isOpen}
        title={misc.nameDialogTitle}
        locked={name.isSaving}
        cancelLabel={misc.cancel}
        confirmLabel={name.isSaving ? misc.savingEllipsis : misc.save}
        onCancel={name.close}
        onConfirm={name.save}
      >
        <DialogField
          autoFocus
          value={name.text}
          onChangeText={name.type}
          readOnly={name.isSaving}
          maxLength={120}
          autoCapitalize="words"
          autoComplete="name"
          placeholder={misc.namePlaceholder}
          returnKeyType="done"
          onSubmitEditing={name.save}
        />
      </ConfirmDialog>
    </>
  )
}

function ProfileCard({user}: Pick<UserPanelProps, 'user'>) {
  const styles = useThemedStyles(profileStyles)
  const {values} = settingsCopy
  const [missingPicture, setMissingPicture] = useState<string | null>(null)
  const picture = user?.avatarUrl === missingPicture ? null : user?.avatarUrl
  const [letter = 'T'] = user?.name || user?.email || 'T'
  return (
    <View style={styles.card}>
      <View style={styles.avatar}>
        {picture ? (
          <Image
            source={{uri: picture}}
            // Show the initial if the picture can't be loaded, for example offline.
            onError={() => setMissingPicture(picture)}
            style={styles.picture}
            accessible={false}
          />
        ) : (
          <Text style={styles.letter}>{letter.toUpperCase()}</Text>
        )}
      </View>
      <View style={styles.words}>
        <TruncatedText numberOfLines={1} style={styles.name}>
          {user?.name || values.noName}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={styles.email}>
          {user?.email || values.empty}
        </TruncatedText>
      </View>
    </View>
  )
}

const profileStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    card: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 14,
      padding: 16,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.lg,
      backgroundColor: colors.surface,
      ...shadow,
    },
    avatar: {
      width: 64,
      height: 64,
      borderRadius: 32,
      overflow: 'hidden',
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.ink,
    },
    picture: {width: 64, height: 64},
    letter: {fontSize: 26, lineHeight: 32, fontWeight: '600', color: colors.surface},
    words: {flex: 1, minWidth: 0, gap: 2},
    name: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    email: {fontSize: 14, lineHeight: 19, color: colors.muted},
  })
