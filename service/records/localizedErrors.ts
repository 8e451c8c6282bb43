/** Error messages for users, in the user's language. */
import {serviceError} from '../serviceError'
import type {ServiceLocale} from '../types'

const errorMessages = {
  notFound: {
    ru: 'Запись не найдена. Возможно, её удалили.',
    en: 'Not found. It may have been deleted.',
    es: 'No se encontró. Puede que se haya eliminado.',
  },
  noAccess: {
    ru: 'У вас нет доступа к этой записи',
    en: 'You have no access to this item',
    es: 'No tienes acceso a este elemento',
  },
  viewOnly: {
    ru: 'В этом проекте у вас только просмотр',
    en: 'You have view-only access in this project',
    es: 'En este proyecto solo puedes ver',
  },
  ownerOnly: {
    ru: 'Это может сделать только владелец проекта',
    en: 'Only the project owner can do this',
    es: 'Solo puede hacerlo el propietario del proyecto',
  },
  creatorOnly: {
    ru: 'Из проекта можно убрать только то, что вы создали сами, включая подзадачи',
    en: 'You can only move what you created yourself out of the project, including its subtasks',
    es: 'Solo puedes sacar del proyecto lo que creaste tú, incluidas las subtareas',
  },
  projectNotFound: {
    ru: 'Проект не найден. Возможно, его удалили.',
    en: 'Project not found. It may have been deleted.',
    es: 'No se encontró el proyecto. Puede que se haya eliminado.',
  },
  seriesNotFound: {
    ru: 'Повторяющаяся запись не найдена',
    en: 'The repeating item was not found',
    es: 'No se encontró el elemento repetido',
  },
  occurrenceNotFound: {
    ru: 'На это время повтора нет. Обновите список.',
    en: 'Nothing repeats at this time. Refresh the list.',
    es: 'No hay ninguna repetición a esta hora. Actualiza la lista.',
  },
  titleMissing: {ru: 'Укажите название', en: 'Enter a title', es: 'Escribe un título'},
  invalid: {
    ru: 'Не удалось прочитать поле',
    en: 'This field could not be read:',
    es: 'No se pudo leer el campo',
  },
  tooLarge: {
    ru: 'Запись слишком большая',
    en: 'This item is too large',
    es: 'El elemento es demasiado grande',
  },
  placeFull: {
    ru: 'Здесь больше нет места. Удалите что-нибудь большое.',
    en: 'There is no room left here. Delete something large.',
    es: 'Ya no queda sitio aquí. Elimina algo grande.',
  },
  invalidRule: {
    ru: 'Такой повтор не поддерживается',
    en: 'This repeat is not supported',
    es: 'Esta repetición no es compatible',
  },
  newerNote: {
    ru: 'Заметку уже изменили на другом устройстве',
    en: 'The note was changed on another device',
    es: 'La nota se modificó en otro dispositivo',
  },
  inviteNotFound: {
    ru: 'Приглашение больше не действует',
    en: 'This invitation is no longer valid',
    es: 'Esta invitación ya no es válida',
  },
  alreadyMember: {
    ru: 'Вы уже участник этого проекта',
    en: 'You are already a member of this project',
    es: 'Ya participas en este proyecto',
  },
  sharedByProject: {
    ru: 'Этот человек видит заметку как участник проекта. Измените его доступ в проекте.',
    en: 'This person sees the note as a member of its project. Change their access there.',
    es: 'Esta persona ve la nota como miembro de su proyecto. Cambia su acceso allí.',
  },
  inputExpired: {
    ru: 'Агент уже не ждёт этот ответ',
    en: 'The agent is no longer waiting for this answer',
    es: 'El agente ya no espera esta respuesta',
  },
  noInput: {
    ru: 'Пока нечего планировать: нет ни задач, ни событий',
    en: 'There is nothing to plan yet: no tasks and no events',
    es: 'Aún no hay nada que planificar: ni tareas ni eventos',
  },
  linkGone: {
    ru: 'Эта ссылка больше не работает',
    en: 'This link no longer works',
    es: 'Este enlace ya no funciona',
  },
  slotTaken: {
    ru: 'Это время уже заняли',
    en: 'This time has been taken',
    es: 'Esta hora ya está ocupada',
  },
  tooOften: {
    ru: 'Слишком много раз подряд. Попробуйте через час.',
    en: 'That was too often. Try again in an hour.',
    es: 'Demasiadas veces seguidas. Inténtalo dentro de una hora.',
  },
  addressTaken: {
    ru: 'С этой почтой уже есть аккаунт',
    en: 'There is an account with this email already',
    es: 'Ya hay una cuenta con este correo',
  },
  addressInvalid: {
    ru: 'Проверьте адрес почты',
    en: 'Check the email address',
    es: 'Revisa la dirección de correo',
  },
  passwordLength: {
    ru: 'В пароле должно быть от 8 до 200 символов',
    en: 'The password needs 8 to 200 characters',
    es: 'La contraseña debe tener entre 8 y 200 caracteres',
  },
  aiConsentRequired: {
    ru: 'Для функций ИИ нужно разрешить передачу данных в OpenAI.',
    en: 'AI features require allowing data transfer to OpenAI.',
    es: 'Para usar la IA debes permitir el envío de datos a OpenAI.',
  },
} as const satisfies Record<string, Record<ServiceLocale, string>>

/** Returns the error code for the app: "viewOnly" becomes "VIEW_ONLY". */
const codeOf = (name: string) => name.replaceAll(/[A-Z]/g, '_$&').toUpperCase()

export const localizedError = (
  {locale}: {locale: ServiceLocale},
  status: number,
  name: keyof typeof errorMessages,
  detail = '',
) => serviceError(status, errorMessages[name][locale] + (detail && ` «${detail}»`), codeOf(name))
