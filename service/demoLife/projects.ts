/**
 * The life of the demo account: a course that is about to start, a kitchen, a first half marathon and a
 * journey. Days count from today, so that it's always in the middle of things.
 */

export type ProjectKey = 'course' | 'kitchen' | 'running' | 'georgia'
export type FriendKey = 'marina' | 'igor' | 'oleg'

export const friends: Record<FriendKey, {name: string; email: string}> = {
  marina: {name: 'Марина Ковалёва', email: 'marina@tandeo.example'},
  igor: {name: 'Игорь Дементьев', email: 'igor@tandeo.example'},
  oleg: {name: 'Олег Соколов', email: 'oleg@tandeo.example'},
}

interface DemoPhase {
  title: string
  result: string
  weeks: number
  status: 'done' | 'current' | 'planned'
  /** The day on which it is to end. */
  ends: number
}

interface DemoProject {
  name: string
  goal: string
  type: 'Personal' | 'Work'
  colors: readonly [color: string, bgColor: string, borderColor: string]
  members?: Partial<Record<FriendKey, 'editor' | 'viewer'>>
  phases: readonly DemoPhase[]
}

export const projects: Record<ProjectKey, DemoProject> = {
  course: {
    name: 'Курс по интерфейсам',
    goal: 'Набрать первый поток из 30 человек и довести до конца хотя бы 25',
    type: 'Work',
    colors: ['#6B4FB3', '#F3EFFB', '#D5C8F0'],
    members: {marina: 'editor', igor: 'viewer'},
    phases: [
      {
        title: 'Программа',
        result: 'Восемь уроков с понятным результатом у каждого',
        weeks: 3,
        status: 'done',
        ends: -12,
      },
      {
        title: 'Съёмка',
        result: 'Все уроки сняты и смонтированы',
        weeks: 4,
        status: 'current',
        ends: 10,
      },
      {
        title: 'Продажи',
        result: 'Страница курса работает, первые 30 мест заняты',
        weeks: 3,
        status: 'planned',
        ends: 31,
      },
      {
        title: 'Первый поток',
        result: 'Выпуск и отзывы, с которыми не стыдно запускать второй',
        weeks: 6,
        status: 'planned',
        ends: 73,
      },
    ],
  },
  kitchen: {
    name: 'Новая кухня',
    goal: 'Готовить на своей плите, а не в мультиварке на подоконнике',
    type: 'Personal',
    colors: ['#A8581F', '#FDF3EA', '#F0CFB0'],
    members: {oleg: 'editor'},
    phases: [
      {
        title: 'Проект и замеры',
        result: 'План с розетками и утверждённая смета',
        weeks: 2,
        status: 'done',
        ends: -20,
      },
      {
        title: 'Стены и проводка',
        result: 'Ровные стены, новая проводка, вода выведена под раковину',
        weeks: 4,
        status: 'current',
        ends: 6,
      },
      {
        title: 'Гарнитур и техника',
        result: 'Шкафы собраны, техника подключена',
        weeks: 3,
        status: 'planned',
        ends: 27,
      },
    ],
  },
  running: {
    name: 'Первый полумарафон',
    goal: 'Пробежать 21,1 км и улыбаться на финише',
    type: 'Personal',
    colors: ['#2C7A56', '#EDF8F2', '#BCE3CE'],
    phases: [
      {
        title: 'База',
        result: 'Три пробежки в неделю без боли в коленях',
        weeks: 6,
        status: 'done',
        ends: -8,
      },
      {
        title: 'Длинные дистанции',
        result: 'Пробежать 16 км в спокойном темпе',
        weeks: 6,
        status: 'current',
        ends: 34,
      },
      {
        title: 'Старт',
        result: 'Выспаться и не бежать первый километр',
        weeks: 2,
        status: 'planned',
        ends: 48,
      },
    ],
  },
  georgia: {
    name: 'Отпуск в Грузии',
    goal: 'Десять дней вдвоём: Тбилиси, Казбеги и немного ничего',
    type: 'Personal',
    colors: ['#2F6DB5', '#EEF5FD', '#BFD8F2'],
    members: {oleg: 'editor'},
    phases: [
      {
        title: 'Билеты и жильё',
        result: 'Перелёт и все ночёвки забронированы',
        weeks: 2,
        status: 'current',
        ends: 9,
      },
      {
        title: 'Маршрут',
        result: 'План по дням, в котором есть место для лени',
        weeks: 2,
        status: 'planned',
        ends: 25,
      },
      {title: 'Сборы', result: 'Рюкзаки до 10 кг', weeks: 1, status: 'planned', ends: 40},
    ],
  },
}
