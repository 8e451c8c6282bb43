import {localizedCopy} from '@/i18n/localizedCopy'

export const signOutCopy = localizedCopy({
  ru: {
    leaveAccount: 'Выйти из аккаунта',
    title: 'Выйти из аккаунта?',
    description: 'Мы завершим текущую сессию на этом устройстве. Войти снова можно в любой момент.',
    cancel: 'Остаться',
    confirm: 'Выйти',
    loading: 'Выходим…',
  },
  en: {
    leaveAccount: 'Sign out',
    title: 'Sign out?',
    description:
      'We will close the current session on this device. You can sign back in at any time.',
    cancel: 'Stay',
    confirm: 'Sign out',
    loading: 'Signing out...',
  },
  es: {
    leaveAccount: 'Cerrar sesión',
    title: '¿Cerrar sesión?',
    description:
      'Cerraremos la sesión actual en este dispositivo. Puedes volver a iniciarla cuando quieras.',
    cancel: 'Quedarse',
    confirm: 'Cerrar sesión',
    loading: 'Cerrando sesión…',
  },
})
