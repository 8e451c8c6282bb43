/*
 * Holds the Spanish texts of the settings in the shape of the Russian object, of which only the
 * type is imported. Texts with a changing part are functions, so each sentence can place the
 * email, device or method where Spanish needs it. Every biometric text puts words before the
 * method, so its name is never capitalized here.
 */
import type {CopyShape} from '@/i18n/localizedCopy'
import type {ru} from './ru'

/**
 * A key added to the Russian object has to be added here too, and the parameter types of the
 * functions follow from there.
 */
export const es: CopyShape<typeof ru> = {
  title: 'Ajustes',
  loading: 'Cargando los ajustes…',
  saving: 'Guardando…',
  groups: {
    account: 'Cuenta',
    access: 'Acceso',
    language: 'Idioma de la app',
    security: 'Seguridad',
    data: 'Datos e IA',
  },
  rows: {
    language: {title: 'Idioma de la app'},
    appearance: {title: 'Apariencia'},
    signOut: {title: 'Cerrar sesión'},
    signIn: {subtitle: 'Google, Apple, Telegram, correo y contraseña'},
    security: {title: 'Seguridad', subtitle: 'Sesiones activas, dispositivos y contraseña'},
    data: {title: 'Datos e IA', subtitle: 'Funciones de IA y datos de la cuenta'},
  },
  security: {
    activeSessions: 'Sesiones activas',
    sessionsSubtitle: 'Dispositivos en los que Tandeo está abierto',
    changePassword: 'Cambiar la contraseña',
    passwordSubtitle: 'Si la cuenta permite iniciar sesión con contraseña',
    // The question is one whole template because the email stands in its middle and Spanish opens
    // a question with "¿".
    passwordResetQuestion: email => `¿Enviar a ${email} un enlace para restablecer la contraseña?`,
    passwordResetSent:
      'Si con este correo se puede iniciar sesión con contraseña, el enlace ya va en camino.',
    passwordResetEmailMissing: 'Esta cuenta no tiene un correo al que enviar el enlace.',
    passwordResetError: 'No se pudo enviar el enlace para restablecer la contraseña.',
    sendPasswordReset: 'Enviar enlace',
    currentDevice: 'Este dispositivo',
    loadingSessions: 'Cargando las sesiones…',
    noSessions: 'No hay sesiones activas',
    sessionsLoadError: 'No se pudieron cargar las sesiones.',
    closeSession: 'Cerrar la sesión',
    // The quotation marks belong to the text, so the device name is passed without any.
    closeSessionQuestion: device => `¿Cerrar la sesión en «${device}»?`,
    signOutDevice: 'Cerrar la sesión',
    closeSessionError: 'No se pudo cerrar la sesión.',
  },
  biometric: {
    // Like the other biometric sentences, this one is about "el desbloqueo" and not about the
    // method itself. For "Face ID" it begins "El desbloqueo con Face ID se activa".
    hint: biometric => `El desbloqueo con ${biometric} se activa en cada dispositivo por separado.`,
    title: biometric => `Desbloquear con ${biometric}`,
    // The method comes last and the period follows it here, so the name must not bring its own
    // punctuation.
    description: biometric => `Desbloquea rápidamente la app con ${biometric}.`,
    settings: 'Abrir los ajustes',
  },
  dataRows: {
    aiProcessing: 'Funciones de IA',
    aiProcessingSubtitle: 'Enviar a OpenAI los datos elegidos para las funciones de IA',
    privacyPolicy: 'Política de privacidad',
    privacyPolicySubtitle: 'Qué recopilamos y qué se envía a OpenAI',
  },
  dialogs: {
    signOutTitle: '¿Cerrar sesión?',
    signOutDescription:
      'Cerraremos la sesión actual en este dispositivo. Puedes volver a iniciarla cuando quieras.',
    signOutCancel: 'Quedarse',
    signOutConfirm: 'Cerrar sesión',
    signOutLoading: 'Cerrando sesión…',
  },
  misc: {
    loadSettingsError: 'No se pudieron cargar los ajustes',
    saveFailedTitle: 'No se pudo guardar',
    tryAgain: 'Inténtalo de nuevo.',
    notAuthorizedTitle: 'No has iniciado sesión',
    notAuthorizedSubtitle: 'Inicia sesión para abrir los ajustes de la cuenta.',
    signInAction: 'Iniciar sesión',
    cancel: 'Cancelar',
    biometricChecking: 'Comprobando la disponibilidad…',
    // Says that the method isn't set up on the device, while the next text says that it can't be
    // used there at all.
    biometricNotEnrolled: biometric =>
      `El desbloqueo con ${biometric} no está configurado en este dispositivo.`,
    biometricUnavailable: biometric =>
      `El desbloqueo con ${biometric} no está disponible en este dispositivo.`,
    // "Activado" agrees with "desbloqueo", so the ending stays right whatever the gender of the
    // method's name. The same goes for "desactivado" below.
    biometricOn: biometric => `El desbloqueo con ${biometric} está activado.`,
    biometricOff: biometric => `El desbloqueo con ${biometric} está desactivado.`,
    endSession: 'Cerrar',
    settingChangeFailed: 'No se pudo cambiar el ajuste',
    appearanceSystem: 'Como el sistema',
    appearanceLight: 'Clara',
    appearanceDark: 'Oscura',
  },
}
