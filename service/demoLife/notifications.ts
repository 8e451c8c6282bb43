export const notifications = [
  {
    at: '-2 10:00',
    type: 'system',
    title: 'Марина теперь в проекте',
    message: 'Марина Ковалёва приняла приглашение в «Курс по интерфейсам»',
    isRead: true,
  },
  {
    at: '-1 17:00',
    type: 'reminder',
    title: 'Пора отправить смету',
    message: 'Отправить Игорю смету на монтаж',
    task: 'Отправить Игорю смету на монтаж',
    isRead: true,
  },
  {
    at: '0 08:00',
    type: 'overdue',
    title: 'Осталось с прошлых дней',
    message: 'Выбрать затирку для фартука',
    task: 'Выбрать затирку для фартука',
    isRead: false,
  },
] as const
