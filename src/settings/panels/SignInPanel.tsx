import Mail from 'lucide-react-native/icons/mail'
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {showAlert} from '@/platform/alerts'
import {BrandMark} from '@/ui/marks/BrandMark'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {SignInConnectionControl} from '../controls/ConnectionMarks'
import {InlineBackButton} from '../controls/InlineBackButton'
import {PanelViews} from '../controls/PanelViews'
import {SettingsActionButton} from '../controls/SettingsActionButton'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsInfo} from '../controls/SettingsInfo'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'
import {EmailLinkDialog} from './EmailLinkDialog'
import {listSignInMethods, type SignInMethod, type SignInMethodId} from './signInMethods'
import {useSignInMethodLinking} from './useSignInMethodLinking'
import type {UserPanelProps} from './userPanelProps'

export function SignInPanel(props: UserPanelProps) {
  const [selectedId, select] = useState<SignInMethodId | null>(null)
  const methods = listSignInMethods(props.user)
  const selected = methods.find(({id}) => id === selectedId)
  const showList = () => select(null)
  useBackKey(selected !== undefined, showList)
  const {signIn} = settingsCopy.groups
  return (
    <PanelViews view={selected?.id ?? 'list'}>
      {selected ? (
        <>
          <InlineBackButton label={signIn} onPress={showList} />
          <MethodDetail key={selected.id} {...props} method={selected} onDisconnected={showList} />
        </>
      ) : (
        <SettingsGroup title={signIn}>
          {methods.map(method => (
            <MethodRow key={method.id} method={method} onPress={() => select(method.id)} />
          ))}
        </SettingsGroup>
      )}
    </PanelViews>
  )
}

function MethodRow({method, onPress}: {method: SignInMethod; onPress?: () => void}) {
  const {muted} = useColors()
  const {id, title, connected} = method
  return (
    <SettingsRow
      iconNode={
        id === 'email' ? (
          <Mail size={20} strokeWidth={1.9} color={muted} />
        ) : (
          <BrandMark name={id} size={20} />
        )
      }
      title={title}
      mark={<SignInConnectionControl connected={connected} />}
      onPress={onPress}
      testID={onPress && `sign-in-method-${id}`}
    />
  )
}

interface MethodDetailProps extends UserPanelProps {
  method: SignInMethod
  onDisconnected: () => void
}

function MethodDetail({method, onDisconnected, ...needs}: MethodDetailProps) {
  const links = useSignInMethodLinking(needs)
  const [isEmailOpen, setEmailOpen] = useState(false)
  const {signIn, dialogs} = settingsCopy
  const {id, title, connected, account, isLast} = method

  function confirmDisconnect() {
    const disconnect = async () => {
      if (await links.disconnect(method)) onDisconnected()
    }
    showAlert(title, signIn.disconnectQuestion(title), [
      {text: dialogs.deleteCancel, style: 'cancel'},
      {text: signIn.disconnectConfirm, style: 'destructive', onPress: () => void disconnect()},
    ])
  }

  function press() {
    if (connected) confirmDisconnect()
    else if (id === 'email') setEmailOpen(true)
    else void links.connect(method)
  }

  return (
    <SettingsGroup title={connected ? signIn.connectedTitle(title) : title}>
      <MethodRow method={method} />
      {connected && <SettingsRow icon={Mail} title={signIn.account} value={account} />}
      {!connected && id === 'email' && <SettingsInfo text={signIn.emailDescription} />}
      {isLast && (
        <SettingsInfo text={`${signIn.lastMethodTitle} ${signIn.lastMethodDescription}`} />
      )}
      <View style={styles.action}>
        <SettingsActionButton
          label={connected ? signIn.disconnect : signIn.connect}
          danger={connected}
          disabled={isLast}
          loading={links.busyId === id}
          onPress={press}
        />
      </View>
      {id === 'email' && (
        <EmailLinkDialog
          visible={isEmailOpen}
          method={method}
          currentEmail={needs.user?.email ?? ''}
          links={links}
          onClose={() => setEmailOpen(false)}
        />
      )}
    </SettingsGroup>
  )
}

const styles = StyleSheet.create({action: {padding: 14}})
