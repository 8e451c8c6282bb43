import {useState} from 'react'
import {showAlert} from '@/platform/alerts'
import {ConfirmDialog} from '@/ui/ConfirmDialog'
import {DialogField} from '../controls/DialogField'
import {settingsCopy} from '../copy'
import type {SignInMethod} from './signInMethods'
import type {SignInMethodLinking} from './useSignInMethodLinking'

interface EmailLinkDialogProps {
  visible: boolean
  method: SignInMethod
  /** The account's current email address. */
  currentEmail: string
  links: SignInMethodLinking
  onClose: () => void
}

const MIN_PASSWORD_LENGTH = 8

/** Adds email and password as a sign-in method. */
export function EmailLinkDialog({
  visible,
  method,
  currentEmail,
  links,
  onClose,
}: EmailLinkDialogProps) {
  const [typedEmail, setTypedEmail] = useState<string | null>(null)
  const [password, setPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  const {signIn, misc, providers, dialogs} = settingsCopy
  const isSaving = links.busyId === method.id
  const email = typedEmail ?? currentEmail

  function close() {
    setTypedEmail(null)
    onClose()
  }

  async function connect() {
    const address = email.trim().toLowerCase()
    const problem = !/^\S+@\S+\.\S+$/.test(address)
      ? signIn.emailMismatch
      : password.length < MIN_PASSWORD_LENGTH
        ? signIn.passwordTooShort
        : password !== repeated
          ? signIn.passwordMismatch
          : null
    if (problem) return showAlert(method.title, problem)
    if (!(await links.connectEmail(method, address, password))) return
    setPassword('')
    setRepeated('')
    close()
    showAlert(method.title, settingsCopy.signIn.emailConfirmationSent)
  }

  const secret = {
    secureTextEntry: true,
    autoComplete: 'new-password',
    autoCapitalize: 'none',
    readOnly: isSaving,
  } as const
  return (
    <ConfirmDialog
      visible={visible}
      title={providers.emailPassword}
      text={signIn.emailDescription}
      locked={isSaving}
      cancelLabel={dialogs.deleteCancel}
      confirmLabel={signIn.connect}
      spinner="label"
      onCancel={close}
      onConfirm={() => void connect()}
    >
      <DialogField
        value={email}
        onChangeText={setTypedEmail}
        readOnly={isSaving}
        inputMode="email"
        autoComplete="email"
        autoCapitalize="none"
        placeholder="Email"
      />
      <DialogField
        {...secret}
        value={password}
        onChangeText={setPassword}
        placeholder={misc.passwordPlaceholder}
      />
      <DialogField
        {...secret}
        value={repeated}
        onChangeText={setRepeated}
        placeholder={misc.passwordRepeatPlaceholder}
      />
    </ConfirmDialog>
  )
}
