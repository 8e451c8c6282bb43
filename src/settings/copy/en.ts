/*
 * Holds the English texts of the settings. Fixed texts are strings, and texts with a changing part
 * are functions that put an email, a device or a biometric method into the sentence. The Russian
 * object sets the shape, and only its type is imported, so this module doesn't load the Russian
 * texts at runtime.
 */
import type {CopyShape} from '@/i18n/localizedCopy'
import type {ru} from './ru'

/** The method at the start of a sentence. */
const first = (biometric: string) => biometric.charAt(0).toUpperCase() + biometric.slice(1)

/**
 * Parameters such as `email` have no annotation here because their types come from the Russian
 * functions.
 */
export const en: CopyShape<typeof ru> = {
  title: 'Settings',
  loading: 'Loading settings...',
  saving: 'Saving...',
  groups: {
    account: 'Account',
    access: 'Access',
    language: 'App language',
    security: 'Security',
    data: 'Data and AI',
  },
  rows: {
    language: {title: 'App language'},
    appearance: {title: 'Appearance'},
    signOut: {title: 'Sign out'},
    signIn: {subtitle: 'Google, Apple, Telegram, email and password'},
    security: {title: 'Security', subtitle: 'Active sessions, devices, password'},
    data: {title: 'Data and AI', subtitle: 'Manage AI features and account data'},
  },
  security: {
    activeSessions: 'Active sessions',
    sessionsSubtitle: 'Devices where Tandeo is open',
    changePassword: 'Change password',
    passwordSubtitle: 'If the account has password sign-in',
    // The email is inserted as it is, so this needs an account that has one;
    // `passwordResetEmailMissing` is the text for an account without it.
    passwordResetQuestion: email => `Send a password reset link to ${email}?`,
    passwordResetSent: 'If password sign-in is set up for this email, the link is on its way.',
    passwordResetEmailMissing: 'This account has no email to send the link to.',
    passwordResetError: 'Could not send the password reset link.',
    sendPasswordReset: 'Send link',
    currentDevice: 'This device',
    loadingSessions: 'Loading sessions...',
    noSessions: 'No active sessions',
    sessionsLoadError: 'Could not load sessions.',
    closeSession: 'End session',
    closeSessionQuestion: device => `End the session on “${device}”?`,
    signOutDevice: 'Sign out on this device',
    closeSessionError: 'Could not end the session.',
  },
  biometric: {
    // The method opens this sentence, so it goes through `first`: "fingerprint" becomes
    // "Fingerprint works only on this device." A name that already starts with a capital, such as
    // "Face ID", stays the same.
    hint: biometric => `${first(biometric)} works only on this device.`,
    // Here and in the description the method stands inside the sentence, so it keeps the letter
    // case the caller passed.
    title: biometric => `Unlock with ${biometric}`,
    description: biometric => `Use ${biometric} to quickly unlock the app.`,
    settings: 'Open settings',
  },
  dataRows: {
    aiProcessing: 'AI features',
    aiProcessingSubtitle: 'Send selected data to OpenAI for AI features',
    privacyPolicy: 'Privacy Policy',
    privacyPolicySubtitle: 'What we collect and what is sent to OpenAI',
  },
  dialogs: {
    signOutTitle: 'Sign out?',
    signOutDescription:
      'We will close the current session on this device. You can sign back in at any time.',
    signOutCancel: 'Stay',
    signOutConfirm: 'Sign out',
    signOutLoading: 'Signing out...',
  },
  misc: {
    loadSettingsError: 'Could not load settings',
    saveFailedTitle: 'Could not save',
    tryAgain: 'Try again.',
    notAuthorizedTitle: 'Not signed in',
    notAuthorizedSubtitle: 'Sign in to open account settings.',
    signInAction: 'Sign in',
    cancel: 'Cancel',
    biometricChecking: 'Checking availability...',
    // This and the next three texts start with the method and therefore need `first`. Only the
    // first letter changes, so capitals later in a name are kept.
    biometricNotEnrolled: biometric => `${first(biometric)} is not set up on this device.`,
    biometricUnavailable: biometric => `${first(biometric)} is unavailable on this device.`,
    biometricOn: biometric => `${first(biometric)} is on.`,
    biometricOff: biometric => `${first(biometric)} is off.`,
    endSession: 'End',
    settingChangeFailed: 'Could not change the setting',
    appearanceSystem: 'Match system',
    appearanceLight: 'Light',
    appearanceDark: 'Dark',
  },
}
