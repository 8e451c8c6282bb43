/*
 * Holds the Russian texts of the settings and sets the shape for the other languages, which are
 * typed by this object. Texts with a changing part are functions. The biometric ones pass the
 * method through `by`, because Russian needs its name in another case than the one the caller
 * gives.
 */
import {dative} from '@/i18n/systemCopy/ru'

/**
 * The preposition "по" takes the dative, so the name is looked up in `dative`. A name without an
 * entry is used unchanged: if "Face ID" has none, the result is "по Face ID".
 */
const by = (biometric: string) => `по ${dative.get(biometric) ?? biometric}`

/**
 * Has no type annotation, since English and Spanish use `typeof ru`. Adding, renaming or removing
 * a key here changes the type of both, so all three objects change together.
 */
export const ru = {
  title: 'Настройки',
  loading: 'Загружаем настройки…',
  saving: 'Сохраняем…',
  groups: {
    account: 'Аккаунт',
    access: 'Доступ',
    language: 'Язык приложения',
    security: 'Безопасность',
    data: 'Данные и AI',
  },
  rows: {
    language: {title: 'Язык приложения'},
    appearance: {title: 'Оформление'},
    signOut: {title: 'Выйти из аккаунта'},
    signIn: {subtitle: 'Google, Apple, Telegram, email и пароль'},
    security: {title: 'Безопасность', subtitle: 'Активные сессии, устройства, пароль'},
    data: {title: 'Данные и AI', subtitle: 'AI-функции и данные аккаунта'},
  },
  security: {
    activeSessions: 'Активные сессии',
    sessionsSubtitle: 'Устройства, на которых открыт Tandeo',
    changePassword: 'Сменить пароль',
    passwordSubtitle: 'Если в аккаунт можно войти по паролю',
    // The parameter types are written out in this object because the functions in the other
    // languages take theirs from it.
    passwordResetQuestion: (email: string) => `Отправить ссылку для сброса пароля на ${email}?`,
    passwordResetSent: 'Если с этой почтой можно войти по паролю, ссылка уже отправлена.',
    passwordResetEmailMissing: 'В аккаунте не указана почта, на которую можно отправить ссылку.',
    passwordResetError: 'Не удалось отправить ссылку для сброса пароля.',
    sendPasswordReset: 'Отправить ссылку',
    currentDevice: 'Это устройство',
    loadingSessions: 'Загружаем сессии…',
    noSessions: 'Нет активных сессий',
    sessionsLoadError: 'Не удалось загрузить сессии.',
    closeSession: 'Завершить сессию',
    // The word "устройстве" carries the case ending, so the device name can stay undeclined inside
    // the quotation marks.
    closeSessionQuestion: (device: string) => `Завершить сессию на устройстве «${device}»?`,
    signOutDevice: 'Завершить сессию',
    closeSessionError: 'Не удалось завершить сессию.',
  },
  biometric: {
    // `by` already includes the preposition, so the text around it must not add another "по".
    hint: (biometric: string) => `На других устройствах вход ${by(biometric)} включается отдельно.`,
    title: (biometric: string) => `Вход ${by(biometric)}`,
    description: (biometric: string) => `Быстро открывайте приложение ${by(biometric)}.`,
    settings: 'Открыть настройки',
  },
  dataRows: {
    aiProcessing: 'AI-функции',
    aiProcessingSubtitle: 'Передавать выбранные данные в OpenAI для работы AI-функций',
    privacyPolicy: 'Политика конфиденциальности',
    privacyPolicySubtitle: 'Что мы собираем и что передаём в OpenAI',
  },
  dialogs: {
    signOutTitle: 'Выйти из аккаунта?',
    signOutDescription:
      'Мы завершим текущую сессию на этом устройстве. Войти снова можно в любой момент.',
    signOutCancel: 'Остаться',
    signOutConfirm: 'Выйти',
    signOutLoading: 'Выходим…',
  },
  misc: {
    loadSettingsError: 'Не удалось загрузить настройки',
    saveFailedTitle: 'Не удалось сохранить',
    tryAgain: 'Попробуйте ещё раз.',
    notAuthorizedTitle: 'Вы не вошли в аккаунт',
    notAuthorizedSubtitle: 'Войдите, чтобы открыть настройки аккаунта.',
    signInAction: 'Войти',
    cancel: 'Отмена',
    biometricChecking: 'Проверяем доступность…',
    // "Настроен" agrees with "Вход" and not with the method, so the ending is the same for every
    // name. The three texts below work the same way.
    biometricNotEnrolled: (biometric: string) =>
      `Вход ${by(biometric)} не настроен на этом устройстве.`,
    biometricUnavailable: (biometric: string) =>
      `Вход ${by(biometric)} недоступен на этом устройстве.`,
    biometricOn: (biometric: string) => `Вход ${by(biometric)} включён.`,
    biometricOff: (biometric: string) => `Вход ${by(biometric)} выключен.`,
    endSession: 'Завершить',
    settingChangeFailed: 'Не удалось изменить настройку',
    appearanceSystem: 'Как в системе',
    appearanceLight: 'Светлое',
    appearanceDark: 'Тёмное',
  },
}
