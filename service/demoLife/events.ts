import type {FriendKey, ProjectKey} from './projects'

interface DemoEvent {
  title: string
  /** "0 13:00-14:00", or a day for an all-day event. */
  at: number | string
  /** How many days an all-day event lasts. */
  days?: number
  type?: 'call'
  project?: ProjectKey
  location?: string
  url?: string
  description?: string
  attendees?: readonly FriendKey[]
  remindBefore?: number
  /** Came from the connected Google Calendar. */
  isImported?: boolean
}

const CALL = 'https://meet.tandeo.example/'

export const events: readonly DemoEvent[] = [
  {title: 'Ужин у Светы и Паши', at: '-6 19:00-22:00', location: 'У них дома'},
  {
    title: 'Созвон с пробной группой',
    at: '-5 18:00-19:00',
    type: 'call',
    project: 'course',
    url: `${CALL}course-test`,
    attendees: ['marina'],
  },
  {title: 'Замер столешницы', at: '-4 11:00-11:30', project: 'kitchen', location: 'Дома'},
  {
    title: 'Съёмка третьего урока',
    at: '-2 11:00-14:00',
    project: 'course',
    location: 'Студия на Лесной',
  },
  {title: 'Стрижка', at: '-1 18:30-19:30', location: 'Салон на углу', isImported: true},
  {
    title: 'Обсудить страницу курса',
    at: '0 14:00-14:45',
    type: 'call',
    project: 'course',
    url: `${CALL}course-page`,
    description: 'Решаем, что стоит на первом экране: обещание или программа.',
    attendees: ['marina', 'igor'],
    remindBefore: 10,
  },
  {title: 'Обед с Леной', at: '0 13:00-13:50', location: 'Кафе «Сыто»'},
  {
    title: 'Прораб: проводка и вода',
    at: '1 09:00-09:45',
    project: 'kitchen',
    location: 'Дома',
    attendees: ['oleg'],
    remindBefore: 30,
  },
  {
    title: 'Игорь: оплата и договор',
    at: '1 16:00-16:30',
    type: 'call',
    project: 'course',
    url: `${CALL}payments`,
    attendees: ['igor'],
    remindBefore: 10,
  },
  {
    title: 'Кино с Олегом',
    at: '2 20:30-22:40',
    location: 'Кинотеатр «Заря»',
    remindBefore: 60,
    isImported: true,
  },
  {
    title: 'Съёмка четвёртого урока',
    at: '3 11:00-14:00',
    project: 'course',
    location: 'Студия на Лесной',
  },
  {title: 'Родители в гостях', at: 5, days: 2},
  {
    title: 'Стоматолог',
    at: '6 09:30-10:30',
    location: 'Клиника на Садовой, кабинет 4',
    remindBefore: 90,
    isImported: true,
  },
  {
    title: 'Привезут кухонные шкафы',
    at: '7 10:00-13:00',
    project: 'kitchen',
    location: 'Дома',
    description: 'Грузчики поднимают на четвёртый этаж, лифт работает.',
  },
  {title: 'День рождения Светы', at: 8},
  {
    title: 'Пробный эфир перед продажами',
    at: '9 19:00-20:00',
    type: 'call',
    project: 'course',
    url: `${CALL}live`,
    attendees: ['marina'],
    remindBefore: 30,
  },
]

interface DemoEventSeries {
  title: string
  rrule: string
  starts: string
  ends: string
  type?: 'call'
  project?: ProjectKey
  url?: string
  location?: string
  attendees?: readonly FriendKey[]
}

export const eventSeries: readonly DemoEventSeries[] = [
  {
    title: 'Планёрка по курсу',
    rrule: 'FREQ=WEEKLY;BYDAY=MO,TH',
    starts: '-14 10:00',
    ends: '10:25',
    type: 'call',
    project: 'course',
    url: `${CALL}course-weekly`,
    attendees: ['marina', 'igor'],
  },
  {
    title: 'Английский с Кейт',
    rrule: 'FREQ=WEEKLY;BYDAY=TU,FR',
    starts: '-14 08:30',
    ends: '09:20',
    type: 'call',
    url: `${CALL}english`,
  },
  {
    title: 'Бассейн',
    rrule: 'FREQ=WEEKLY;BYDAY=WE',
    starts: '-14 20:00',
    ends: '21:00',
    location: 'Бассейн «Волна»',
  },
]
