import {type CopyShape, localizedCopy} from '../localizedCopy'

const ru = {
  openRun: (label: string) => `${label}. Открыть помощь по задаче`,
  statuses: {
    UNDERSTANDING: 'Разбираемся в задаче',
    WAITING_FOR_INPUT: 'Нужно ваше уточнение',
    RESOLVING_INPUT: 'Учитываем ваш ответ',
    PLANNING: 'Готовим план',
    REVIEWING: 'Проверяем рекомендации',
    REPAIRING: 'Улучшаем результат',
    READY: 'Рекомендации готовы',
    CREATING_SUBTASKS: 'Создаём подзадачи',
    COMPLETED: 'Подзадачи созданы',
    FAILED: 'ИИ не смог помочь',
    CANCELLED: 'Помощь отменена',
  },
}

const en: CopyShape<typeof ru> = {
  openRun: label => `${label}. Open task help`,
  statuses: {
    UNDERSTANDING: 'Understanding the task',
    WAITING_FOR_INPUT: 'Your clarification is needed',
    RESOLVING_INPUT: 'Applying your answer',
    PLANNING: 'Preparing a plan',
    REVIEWING: 'Reviewing recommendations',
    REPAIRING: 'Improving the result',
    READY: 'Help is ready',
    CREATING_SUBTASKS: 'Creating subtasks',
    COMPLETED: 'Subtasks created',
    FAILED: 'Could not prepare help',
    CANCELLED: 'Help cancelled',
  },
}

const es: CopyShape<typeof ru> = {
  openRun: label => `${label}. Abrir la ayuda con la tarea`,
  statuses: {
    UNDERSTANDING: 'Entendiendo la tarea',
    WAITING_FOR_INPUT: 'Hace falta tu aclaración',
    RESOLVING_INPUT: 'Aplicando tu respuesta',
    PLANNING: 'Preparando un plan',
    REVIEWING: 'Revisando las recomendaciones',
    REPAIRING: 'Mejorando el resultado',
    READY: 'La ayuda está lista',
    CREATING_SUBTASKS: 'Creando subtareas',
    COMPLETED: 'Subtareas creadas',
    FAILED: 'No se pudo preparar la ayuda',
    CANCELLED: 'Ayuda cancelada',
  },
}

export const helpRun = {ru, en, es}

/** Texts of the task help status below a task. A separate table, because the first screen may need it. */
export const taskHelpStatusCopy = localizedCopy(helpRun)
