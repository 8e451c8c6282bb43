import type {FriendKey, ProjectKey} from './projects'

interface DemoTask {
  title: string
  description?: string
  project?: ProjectKey
  /** A day, or a day with a time: "0 18:30". */
  at?: number | string
  deadline?: number | string
  priority?: 'low' | 'medium' | 'high' | 'urgent'
  minutes?: number
  /** When it was ticked. */
  done?: number | string
  assignee?: FriendKey
  remindBefore?: number
  repeats?: 'daily' | 'monthly' | 'yearly'
  /** A leading "+" ticks the subtask. */
  subtasks?: readonly string[]
}

export const tasks: readonly DemoTask[] = [
  // Today
  {
    title: 'Записать вступление к четвёртому уроку',
    description: 'Две минуты, без суфлёра. Если с третьего дубля не вышло, переписать текст.',
    project: 'course',
    at: '0 10:30',
    minutes: 60,
    priority: 'high',
    remindBefore: 15,
    subtasks: ['+Набросать тезисы', 'Проверить звук', 'Снять три дубля'],
  },
  {
    title: 'Ответить электрику про розетки у плиты',
    description: 'Ему нужна высота: 95 см от пола или над столешницей.',
    project: 'kitchen',
    at: '0 12:15',
    minutes: 10,
    priority: 'urgent',
  },
  {
    title: 'Посмотреть макет страницы курса от Марины',
    project: 'course',
    at: '0 15:00',
    minutes: 40,
    priority: 'medium',
    deadline: 1,
  },
  {
    title: 'Купить корм Мурке',
    description: 'Тот, что с индейкой. Другой она игнорирует.',
    at: 0,
    priority: 'low',
  },
  {title: 'Забрать посылку из пункта выдачи', at: 0, deadline: 2, minutes: 20},
  {
    title: 'Пробежать 6 км в лёгком темпе',
    project: 'running',
    at: '0 19:00',
    minutes: 45,
    priority: 'medium',
    remindBefore: 30,
  },
  {title: 'Позвонить маме', at: '0 20:30', minutes: 30, repeats: 'daily'},
  {
    title: 'Разобрать почту до пустого ящика',
    at: '0 09:15',
    minutes: 25,
    done: '0 09:40',
  },

  // Left over
  {
    title: 'Отправить Игорю смету на монтаж',
    description: 'Он ждёт две цифры: с титрами и без.',
    project: 'course',
    at: '-1 17:00',
    priority: 'high',
    minutes: 30,
  },
  {title: 'Продлить абонемент в бассейн', at: -3, priority: 'low', minutes: 10},
  {
    title: 'Выбрать затирку для фартука',
    project: 'kitchen',
    at: -2,
    minutes: 20,
    subtasks: ['+Приложить образцы к плитке', 'Спросить Олега'],
  },

  // Ahead
  {
    title: 'Смонтировать третий урок',
    project: 'course',
    at: '1 11:00',
    deadline: '3 18:00',
    minutes: 120,
    priority: 'high',
    subtasks: [
      'Вырезать паузы',
      'Добавить примеры на экран',
      'Выровнять звук',
      'Отдать Марине на просмотр',
    ],
  },
  {
    title: 'Написать письмо для списка ожидания',
    description: 'Коротко: что внутри, когда старт, почему мест всего тридцать.',
    project: 'course',
    at: '2 10:00',
    minutes: 50,
    priority: 'medium',
    assignee: 'marina',
  },
  {title: 'Подготовить домашние задания к урокам 5 и 6', project: 'course', at: 4, minutes: 90},
  {
    title: 'Настроить приём оплаты',
    project: 'course',
    deadline: 8,
    priority: 'high',
    assignee: 'igor',
  },
  {title: 'Попросить отзывы у пробной группы', project: 'course', at: '3 16:00', minutes: 20},
  {title: 'Придумать, чем закончится последний урок', project: 'course', priority: 'low'},
  {
    title: 'Принять работу у штукатуров',
    description: 'Проверить углы уровнем и пройтись лампой вдоль стены.',
    project: 'kitchen',
    at: '2 18:30',
    minutes: 40,
    priority: 'high',
    remindBefore: 60,
  },
  {
    title: 'Заказать столешницу',
    project: 'kitchen',
    deadline: '5 12:00',
    priority: 'high',
    minutes: 30,
    subtasks: ['+Сравнить дуб и кварц', 'Уточнить вырез под мойку', 'Внести предоплату'],
  },
  {
    title: 'Договориться о вывозе старой плиты',
    project: 'kitchen',
    at: 5,
    minutes: 15,
    assignee: 'oleg',
  },
  {title: 'Найти мастера по установке вытяжки', project: 'kitchen', at: 7, assignee: 'oleg'},
  {title: 'Выбрать смеситель', project: 'kitchen'},
  {
    title: 'Длинная пробежка: 12 км вдоль набережной',
    project: 'running',
    at: '4 08:30',
    minutes: 90,
    priority: 'medium',
  },
  {
    title: 'Купить вторую пару кроссовок',
    description: 'На полразмера больше обычных.',
    project: 'running',
    at: 6,
  },
  {
    title: 'Получить справку для забега',
    project: 'running',
    deadline: 12,
    priority: 'high',
    subtasks: ['Записаться к врачу', 'Сделать ЭКГ'],
  },
  {
    title: 'Забронировать отель в Тбилиси',
    project: 'georgia',
    deadline: 6,
    priority: 'medium',
    minutes: 40,
  },
  {
    title: 'Сравнить аренду машины и трансфер до Казбеги',
    description:
      'Два человека, два рюкзака, одна ночёвка в горах. Важнее спокойная дорога, чем цена.',
    project: 'georgia',
    at: -1,
    minutes: 60,
  },
  {
    title: 'Проверить срок загранпаспортов',
    project: 'georgia',
    at: 1,
    minutes: 5,
    priority: 'high',
  },
  {title: 'Спросить Лену, с кем оставить кошку', project: 'georgia', at: 9},
  {title: 'Записаться к стоматологу', at: 3, minutes: 10, priority: 'medium'},
  {title: 'Передать показания счётчиков', at: 6, repeats: 'monthly', minutes: 5},
  {title: 'Поздравить Свету с днём рождения', at: '8 10:00', repeats: 'yearly', remindBefore: 60},
  {title: 'Сдать зимние куртки в химчистку', at: 10, priority: 'low'},

  // Without a day
  {
    title: 'Книга о том, как рассказывать истории',
    description: 'Марина советовала. Спросить название.',
  },
  {title: 'Починить молнию на рюкзаке', priority: 'low'},
  {title: 'Придумать подарок Олегу'},

  // Done
  {title: 'Оплатить интернет', at: -1, done: '-1 13:05'},
  {
    title: 'Снять третий урок',
    project: 'course',
    at: '-2 11:00',
    minutes: 150,
    done: '-2 15:20',
    priority: 'high',
  },
  {title: 'Утвердить программу курса', project: 'course', at: -13, done: '-12 18:10'},
  {
    title: 'Купить билеты до Тбилиси',
    project: 'georgia',
    at: -4,
    done: '-4 21:45',
    priority: 'high',
  },
  {title: 'Выбрать плитку для фартука', project: 'kitchen', at: -6, done: '-5 19:30'},
  {
    title: 'Пробежать 10 км без остановки',
    project: 'running',
    at: '-3 09:00',
    minutes: 70,
    done: '-3 10:15',
  },
]

interface DemoTaskSeries {
  title: string
  project?: ProjectKey
  rrule: string
  /** The first day and its time. */
  starts: string
  minutes?: number
  priority?: DemoTask['priority']
}

/** All turns before today have been ticked. */
export const taskSeries: readonly DemoTaskSeries[] = [
  {title: 'Растяжка', project: 'running', rrule: 'FREQ=DAILY', starts: '-5 07:45', minutes: 15},
  {
    title: 'Разобрать неделю и выбрать главное на следующую',
    rrule: 'FREQ=WEEKLY;BYDAY=SU',
    starts: '0 18:00',
    minutes: 40,
    priority: 'medium',
  },
  {
    title: 'Полить цветы',
    rrule: 'FREQ=DAILY;INTERVAL=3',
    starts: '1 09:00',
    minutes: 10,
    priority: 'low',
  },
]
