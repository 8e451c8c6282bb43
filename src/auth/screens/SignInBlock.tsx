import Eye from 'lucide-react-native/icons/eye'
import EyeOff from 'lucide-react-native/icons/eye-off'
import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import {type ComponentProps, type ComponentRef, type ReactNode, useRef, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text, TextInput} from '@/ui/Text'
import {palettes} from '@/ui/theme/palettes'
import {ViewSwitch} from '@/ui/ViewSwitch'
import {getConfiguredOAuthProviders, getUnavailableOAuthProviders} from '../oauth'
import {PillButton} from '../PillButton'
import {AuthProviderButton} from './AuthProviderButton'
import {authCopy, EMAIL_FIELD} from './copy'
import type {SignInForm} from './useSignInForm'

const colors = palettes.light
const GAP = 14

export function SignInBlock({form, isDesktop}: {form: SignInForm; isDesktop: boolean}) {
  const isForm = form.mode === 'login' || form.mode === 'register'
  return (
    <ViewSwitch view={form.mode} style={styles.block}>
      {form.mode === 'options' ? (
        <OptionsView form={form} isDesktop={isDesktop} />
      ) : isForm ? (
        <CredentialsView form={form} />
      ) : (
        <VerifyView form={form} />
      )}
    </ViewSwitch>
  )
}

function OptionsView({form, isDesktop}: {form: SignInForm; isDesktop: boolean}) {
  const [providers] = useState(getConfiguredOAuthProviders)
  const [unavailable] = useState(getUnavailableOAuthProviders)
  return (
    <>
      <View style={isDesktop ? styles.column : styles.row}>
        {providers.map(({id, label}) => (
          <AuthProviderButton
            key={id}
            provider={id}
            label={authCopy.providers[id] ?? label}
            compact={!isDesktop}
            loading={form.activeProvider === id}
            disabled={form.isBusy}
            onPress={() => form.startProvider(id)}
          />
        ))}
      </View>
      <View style={styles.divider}>
        <View style={styles.dividerLine} />
        <Text style={styles.dividerText}>{authCopy.or}</Text>
        <View style={styles.dividerLine} />
      </View>
      <MainButton
        label={authCopy.emailSignIn}
        disabled={form.isBusy}
        onPress={form.openEmailSignIn}
      />
      <Message text={form.sessionError} />
      {unavailable.length > 0 ? (
        <Text style={styles.notice}>
          {authCopy.notConfigured(
            unavailable.map(({label}) => label.replace(authCopy.providerPrefix, '')).join(', '),
          )}
        </Text>
      ) : null}
    </>
  )
}

function CredentialsView({form}: {form: SignInForm}) {
  const isNew = form.mode === 'register'
  const emailField = useRef<ComponentRef<typeof TextInput>>(null)
  const passwordField = useRef<ComponentRef<typeof TextInput>>(null)
  return (
    <>
      {isNew ? (
        <AuthField
          label={authCopy.nameField}
          value={form.name}
          onChangeText={form.setName}
          readOnly={form.isBusy}
          autoCapitalize="words"
          autoComplete="name"
          textContentType="name"
          returnKeyType="next"
          submitBehavior="submit"
          onSubmitEditing={() => emailField.current?.focus()}
        />
      ) : null}
      <AuthField
        ref={emailField}
        label={EMAIL_FIELD}
        value={form.emailText}
        onChangeText={form.setEmailText}
        readOnly={form.isBusy}
        autoCapitalize="none"
        autoCorrect={false}
        keyboardType="email-address"
        autoComplete="email"
        textContentType="emailAddress"
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => passwordField.current?.focus()}
      />
      <AuthField
        ref={passwordField}
        label={authCopy.passwordField}
        value={form.password}
        onChangeText={form.setPassword}
        readOnly={form.isBusy}
        secureTextEntry={!form.isPasswordShown}
        autoCapitalize="none"
        autoCorrect={false}
        spellCheck={false}
        autoComplete={isNew ? 'new-password' : 'current-password'}
        textContentType={isNew ? 'newPassword' : 'password'}
        returnKeyType="go"
        submitBehavior="submit"
        onSubmitEditing={() => form.canSubmit && form.submit()}
        end={
          <Pressable
            role="button"
            accessibilityLabel={
              form.isPasswordShown ? authCopy.hidePassword : authCopy.showPassword
            }
            hitSlop={10}
            onPress={form.togglePassword}
            style={styles.eye}
          >
            {form.isPasswordShown ? (
              <EyeOff size={20} color={colors.muted} />
            ) : (
              <Eye size={20} color={colors.muted} />
            )}
          </Pressable>
        }
      />
      {isNew ? (
        <Pressable
          role="button"
          disabled={form.isBusy}
          hitSlop={8}
          onPress={form.generate}
          style={styles.generator}
        >
          <RefreshCw size={15} color={colors.muted} />
          <Text style={styles.generatorText}>{authCopy.generatePassword}</Text>
        </Pressable>
      ) : null}
      <Message text={form.error && authCopy.errors[form.error]} />
      <MainButton
        label={isNew ? authCopy.createAccountAction : authCopy.signIn}
        loading={form.isBusy}
        disabled={!form.canSubmit}
        onPress={form.submit}
      />
      <View style={styles.switchLine}>
        <Text style={styles.switchText}>{isNew ? authCopy.haveAccount : authCopy.noAccount} </Text>
        <LinkButton
          label={isNew ? authCopy.signIn : authCopy.register}
          disabled={form.isBusy}
          onPress={form.switchForm}
        />
      </View>
      {/* Not disabled while busy, so the user can go back when the service doesn't reply. */}
      <LinkButton label={authCopy.backToLogin} onPress={form.backToOptions} />
    </>
  )
}

function VerifyView({form}: {form: SignInForm}) {
  const isUnverified = form.mode === 'unverifiedEmail'
  return (
    <>
      <Text role="heading" style={styles.title}>
        {isUnverified ? authCopy.emailUnverified : authCopy.checkEmail}
      </Text>
      <Text style={styles.subtitle}>{isUnverified ? authCopy.verifyFirst : authCopy.linkSent}</Text>
      {form.email ? (
        <View style={styles.address}>
          <TruncatedText numberOfLines={1} style={styles.addressText}>
            {form.email}
          </TruncatedText>
        </View>
      ) : null}
      <Message
        text={form.isEmailSent ? authCopy.emailSent : form.error && authCopy.errors[form.error]}
        isNotice={form.isEmailSent}
      />
      <MainButton
        label={authCopy.resendEmail}
        loading={form.isResending}
        disabled={!form.email}
        onPress={form.resend}
      />
      <LinkButton label={authCopy.backToLogin} onPress={form.backToOptions} />
    </>
  )
}

interface AuthFieldProps extends ComponentProps<typeof TextInput> {
  label: string
  /** Rendered at the right end of the field. */
  end?: ReactNode
}

function AuthField({label, end, ...input}: AuthFieldProps) {
  const [isFocused, setFocused] = useState(false)
  return (
    <View>
      <Text style={styles.fieldLabel}>{label}</Text>
      <View style={[styles.field, isFocused && styles.fieldFocused]}>
        <TextInput
          {...input}
          accessibilityLabel={label}
          placeholder={label}
          placeholderTextColor={colors.faint}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
          style={styles.input}
        />
        {end}
      </View>
    </View>
  )
}

/**
 * Always rendered, because screen readers in browsers announce only changes inside an existing live region.
 */
const Message = ({text, isNotice = false}: {text: string | null; isNotice?: boolean}) => (
  <View accessibilityLiveRegion="polite" style={!text && styles.noMessage}>
    {text ? <Text style={isNotice ? styles.notice : styles.error}>{text}</Text> : null}
  </View>
)

interface ButtonProps {
  label: string
  loading?: boolean
  disabled?: boolean
  onPress: () => void
}

const MainButton = (button: ButtonProps) => (
  <PillButton {...button} colors={colors} fill={colors.selectedFill} />
)

const LinkButton = ({label, disabled, onPress}: ButtonProps) => (
  <Pressable role="button" disabled={disabled} hitSlop={10} onPress={onPress} style={styles.link}>
    <Text style={styles.linkText}>{label}</Text>
  </Pressable>
)

const styles = StyleSheet.create({
  block: {gap: GAP},
  row: {flexDirection: 'row', gap: 12},
  column: {gap: 12},
  divider: {flexDirection: 'row', alignItems: 'center', gap: 12},
  dividerLine: {flex: 1, height: 1, backgroundColor: colors.border},
  dividerText: {fontSize: 13, color: colors.muted},
  link: {alignSelf: 'center'},
  linkText: {
    fontSize: 14,
    lineHeight: 20,
    fontWeight: '600',
    color: colors.ink,
    textDecorationLine: 'underline',
  },
  fieldLabel: {
    marginBottom: 6,
    marginLeft: 4,
    fontSize: 13,
    fontWeight: '500',
    color: colors.muted,
  },
  field: {
    height: 52,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: 16,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  // The focus ring surrounds the field with its button. The browser's own would surround only the text
  // input.
  fieldFocused: {outlineStyle: 'solid', outlineWidth: 2, outlineColor: colors.amber},
  input: {
    outlineStyle: 'solid',
    outlineWidth: 0,
    flex: 1,
    minWidth: 0,
    height: '100%',
    paddingHorizontal: 16,
    fontSize: 16,
    color: colors.ink,
  },
  eye: {width: 44, height: 44, alignItems: 'center', justifyContent: 'center'},
  generator: {flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: 7},
  generatorText: {fontSize: 14, fontWeight: '500', color: colors.muted},
  error: {fontSize: 14, lineHeight: 19, textAlign: 'center', color: colors.rose},
  noMessage: {marginTop: -GAP},
  notice: {fontSize: 14, lineHeight: 19, textAlign: 'center', color: colors.muted},
  switchLine: {flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center'},
  switchText: {fontSize: 14, lineHeight: 20, color: colors.muted},
  title: {fontSize: 22, lineHeight: 28, fontWeight: '600', textAlign: 'center', color: colors.ink},
  subtitle: {fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.muted},
  address: {
    alignSelf: 'center',
    maxWidth: '100%',
    paddingHorizontal: 18,
    paddingVertical: 9,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  addressText: {fontSize: 15, fontWeight: '500', color: colors.ink},
})
