/**
 * The life of the demo account: a course that is about to start, a kitchen, a first half marathon and a
 * journey. Days count from today, so that it's always in the middle of things.
 */

/** Where the words of a note begin to differ from plain lines. */
interface Block {
  node: Record<string, unknown>
  lines: readonly string[]
}

/** "Plain, **strong** and plain again" */
const inline = (line: string) =>
  line
    .split('**')
    .map((text, index) => ({type: 'text', ...(index % 2 === 1 && {marks: [{type: 'bold'}]}), text}))
    .filter(({text}) => text !== '')

const plain = (line: string) => line.replaceAll('**', '')
const paragraphNode = (line: string) => ({type: 'paragraph', content: inline(line)})

const paragraph = (line: string): Block => ({node: paragraphNode(line), lines: [plain(line)]})

const heading = (line: string): Block => ({
  node: {type: 'heading', attrs: {level: 2}, content: inline(line)},
  lines: [plain(line)],
})

const listOf =
  (type: 'bulletList' | 'orderedList') =>
  (...items: string[]): Block => ({
    node: {
      type,
      content: items.map(item => ({type: 'listItem', content: [paragraphNode(item)]})),
    },
    lines: items.map(plain),
  })

const bullets = listOf('bulletList')
const steps = listOf('orderedList')

/** A leading "+" ticks the entry. */
const checklist = (...items: string[]): Block => {
  const texts = items.map(item => item.replace(/^\+/, ''))
  return {
    node: {
      type: 'taskList',
      content: items.map((item, index) => ({
        type: 'taskItem',
        attrs: {checked: item.startsWith('+')},
        content: [paragraphNode(texts[index]!)],
      })),
    },
    lines: texts.map(plain),
  }
}

export const documentOf = (blocks: readonly Block[]) => ({
  content: {type: 'doc', content: blocks.map(({node}) => node)},
  text: blocks.flatMap(({lines}) => lines).join('\n'),
})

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

interface DemoNote {
  title: string
  /** When it was last written to. */
  at: string
  project?: ProjectKey
  pinned?: boolean
  blocks: readonly Block[]
}

export const notes: readonly DemoNote[] = [
  {
    title: 'Программа курса',
    at: '-12 17:40',
    project: 'course',
    pinned: true,
    blocks: [
      paragraph('Каждый урок заканчивается чем-то, что можно **показать коллеге** в тот же день.'),
      heading('Уроки'),
      steps(
        'Почему людям неудобно и как это заметить',
        'Один экран, одна мысль',
        'Тексты на кнопках и в ошибках',
        'Формы, которые хочется дозаполнить',
        'Пустые экраны и первый запуск',
        'Как показать работу и пережить правки',
        'Проверяем на живых людях',
        'Собираем всё в один проект',
      ),
      heading('Что точно не берём'),
      bullets('Обзор программ для рисования', 'Историю дизайна', 'Тренды года'),
    ],
  },
  {
    title: 'Четвёртый урок: тезисы',
    at: '0 08:50',
    project: 'course',
    blocks: [
      paragraph(
        'Начать с формы записи к врачу: **четырнадцать полей**, чтобы узнать время приёма.',
      ),
      checklist(
        '+Пример из жизни',
        '+Три вопроса к каждому полю',
        'Показать, как форма худеет на глазах',
        'Задание: сократить свою форму вдвое',
      ),
      paragraph('Не забыть сказать, что иногда длинная форма честнее короткой.'),
    ],
  },
  {
    title: 'Что сказала пробная группа',
    at: '-5 19:20',
    project: 'course',
    blocks: [
      heading('Понравилось'),
      bullets(
        'Примеры из обычных приложений',
        'Уроки короче двадцати минут',
        'Можно смотреть без звука',
      ),
      heading('Мешало'),
      bullets(
        'Домашнее задание занимает **больше часа**',
        'Непонятно, куда присылать работу',
        'Во втором уроке мелкий текст на слайдах',
      ),
      paragraph('Паша досмотрел до конца в метро. Считаю это победой.'),
    ],
  },
  {
    title: 'Кухня: размеры',
    at: '-8 12:05',
    project: 'kitchen',
    pinned: true,
    blocks: [
      bullets(
        'Стена с окном: **312 см**',
        'Стена с плитой: **248 см**',
        'Высота потолка: 271 см слева, 269 см справа',
        'До подоконника: 87 см',
        'Проём двери: 80 см, холодильник проходит впритык',
      ),
      paragraph('Вода выходит в 40 см от угла. Переносить не стали.'),
    ],
  },
  {
    title: 'Вопросы прорабу',
    at: '-1 21:10',
    project: 'kitchen',
    blocks: [
      checklist(
        '+Когда сохнет штукатурка и можно ли ускорить',
        'Отдельный автомат на духовку',
        'Куда выведут вентиляцию от вытяжки',
        'Кто закрывает щель за батареей',
        'Сколько мешков мусора входит в цену',
      ),
    ],
  },
  {
    title: 'Дневник пробежек',
    at: '-3 10:40',
    project: 'running',
    blocks: [
      heading('10 км без остановки'),
      paragraph('Час десять. Последние два километра считала фонари, помогло.'),
      heading('8 км, ветер'),
      paragraph(
        'Вышла слишком быстро, на пятом километре пожалела. **Первые десять минут бегу так, чтобы можно было болтать.**',
      ),
      heading('5 км после работы'),
      paragraph('Не хотела выходить. После пробежки не могла вспомнить почему.'),
    ],
  },
  {
    title: 'Грузия: куда хочется',
    at: '-4 22:00',
    project: 'georgia',
    blocks: [
      heading('Тбилиси'),
      bullets(
        'Серные бани утром, пока нет людей',
        'Сухой мост и блошиный рынок',
        'Хинкали там, где нет меню на английском',
      ),
      heading('Казбеги'),
      bullets(
        'Дойти до Гергети пешком',
        'Ночёвка с видом на гору',
        'Термос и тёплые носки, даже летом',
      ),
      paragraph('Олег просит один день без планов. Договорились на два.'),
    ],
  },
  {
    title: 'Список вещей в поездку',
    at: '-2 23:05',
    project: 'georgia',
    blocks: [
      checklist(
        'Паспорта',
        'Аптечка',
        'Зарядка и переходник',
        'Дождевики',
        'Кроссовки для гор',
        'Книга, которую никто не дочитает',
      ),
    ],
  },
  {
    title: 'Сырники, которые получаются',
    at: '-9 11:15',
    blocks: [
      bullets(
        'Творог 9 %, две пачки',
        'Одно яйцо',
        'Две ложки муки и ещё одна для рук',
        'Ложка сахара, щепотка соли',
      ),
      paragraph(
        'Жарить на **маленьком огне** под крышкой. Если торопиться, внутри будет творог, а снаружи уголь.',
      ),
    ],
  },
  {
    title: 'Подарки',
    at: '-7 20:30',
    blocks: [
      bullets(
        'Света: керамика из мастерской на Покровке',
        'Олег: билет на концерт или нормальный чайник',
        'Мама: фотокнига за прошлый год',
      ),
    ],
  },
  {
    title: 'Что посмотреть',
    at: '-10 22:45',
    blocks: [
      paragraph('Советуют друзья, проверять по одному за выходные.'),
      checklist(
        '+Тот документальный фильм про пчёл',
        'Комедия, на которой плакала Лена',
        'Сериал про маяк, три серии',
      ),
    ],
  },
  {
    title: 'Мысли после выходных',
    at: '-1 08:20',
    blocks: [
      paragraph(
        'Лучше всего работается до обеда, а встречи стоят именно там. Попробовать неделю **без звонков до двенадцати**.',
      ),
      paragraph(
        'И ещё: если задача переезжает третий день подряд, она либо слишком большая, либо не моя.',
      ),
    ],
  },
]

export const agents = {
  analyst: {
    name: 'Аналитик',
    instructions:
      'Сравнивай варианты по цене, времени и риску. Начинай с вывода, таблицу оставляй на потом. Если данных не хватает, спроси.',
    avatar: 'tandeo-agent-avatar-03',
  },
  editor: {
    name: 'Редактор',
    instructions:
      'Пиши просто и коротко. Убирай вводные слова и обещания, которые нельзя проверить. Сохраняй мой тон.',
    avatar: 'tandeo-agent-avatar-08',
  },
} as const

/** Given to the analyst yesterday, and finished. */
export const finishedByAgent = {
  task: 'Сравнить аренду машины и трансфер до Казбеги',
  note: documentOf([
    paragraph(
      '**Вывод:** берите трансфер. На одну ночёвку он спокойнее, а разница в цене небольшая.',
    ),
    heading('Трансфер'),
    bullets(
      'Около трёх часов в пути, водитель ждёт на смотровых площадках',
      'Не нужно думать о перевале и парковке',
      'Обратно удобнее выезжать после обеда',
    ),
    heading('Своя машина'),
    bullets(
      'Выгоднее, если ехать дальше Казбеги или жить там две ночи',
      'Нужен залог и полный привод, дорога местами крутая',
    ),
    paragraph('Проверьте прогноз за день до выезда: в плохую погоду перевал закрывают.'),
  ]),
}

/** Given to the analyst this morning; it says so little that the agent asks. */
export const questionedByAgent = 'Забронировать отель в Тбилиси'

export const dayPlan = {
  strategy: 'realistic',
  headline: 'Сначала урок, потом кухня, вечером пробежка',
  estimatedMinutes: 155,
  reasons: [
    'Запись урока держит монтаж, поэтому она первая',
    'Электрик ждёт ответа, это десять минут',
    'После созвона останется сил на макет, но не на новую съёмку',
  ],
  primary: ['Записать вступление к четвёртому уроку', 'Ответить электрику про розетки у плиты'],
  secondary: ['Посмотреть макет страницы курса от Марины', 'Пробежать 6 км в лёгком темпе'],
} as const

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

export const chats = [
  {
    title: 'С чего начать продажи курса',
    at: '-3 12:10',
    project: 'course',
    messages: [
      'С чего начать продажи, если у меня пока 140 человек в списке ожидания?',
      'Начните с них. Напишите одно честное письмо: что человек сможет после курса, когда старт и сколько мест. Страницу и рекламу подключайте, когда увидите первые ответы.',
      'А если никто не ответит?',
      'Тогда вы узнаете об этом за день, а не за месяц. Спросите пятерых лично, что их остановило, и поправьте письмо.',
    ],
  },
  {
    title: 'Разгрузить среду',
    at: '-1 09:05',
    messages: [
      'В среду слишком много всего. Что можно сдвинуть?',
      'Бассейн и созвон оставьте, они привязаны ко времени. Столешницу можно выбрать в четверг: срок у неё позже.',
    ],
  },
] as const
