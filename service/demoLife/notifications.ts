import {demoTaskTitles} from './tasks'

export const notifications = [
  {
    at: '-2 10:00',
    type: 'system',
    title: {
      ru: 'Марина теперь в проекте',
      en: 'Maya has joined the project',
      es: 'Marta ya está en el proyecto',
    },
    message: {
      ru: 'Марина Ковалёва приняла приглашение в «Курс по интерфейсам»',
      en: 'Maya Bennett accepted the invitation to “Interface design course”',
      es: 'Marta Vidal aceptó la invitación a «Curso de interfaces»',
    },
    isRead: true,
  },
  {
    at: '-1 17:00',
    type: 'reminder',
    title: {
      ru: 'Пора отправить смету',
      en: 'Time to send the estimate',
      es: 'Toca enviar el presupuesto',
    },
    message: demoTaskTitles.estimate,
    task: demoTaskTitles.estimate,
    isRead: true,
  },
  {
    at: '0 08:00',
    type: 'overdue',
    title: {
      ru: 'Осталось с прошлых дней',
      en: 'Left over from the last few days',
      es: 'Quedó pendiente de estos días',
    },
    message: demoTaskTitles.grout,
    task: demoTaskTitles.grout,
    isRead: false,
  },
] as const
