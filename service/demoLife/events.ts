/*
 * Describes the calendar of the demo as data, in two shapes: single events placed by their
 * distance from today, and series that repeat on fixed weekdays. Because no calendar date is
 * stored, the past and the coming days stay filled whenever the demo starts. Texts hold all
 * languages until `localize` picks one, while projects and friends are given as keys, which the
 * compiler checks against `projects.ts`. Several entries are the other half of something in
 * `notes.ts` or `assistant.ts`, so their days and hours should not be moved in isolation.
 */
import type {FriendKey, ProjectKey} from './projects'
import type {LocalizedText} from './localize'

/**
 * `at` decides the kind of event: a string means a time range, a number a whole day. "0
 * 13:00-13:50" is today from 13:00 to 13:50. The end has no day of its own, and the ranges below
 * all finish on the day they begin. `momentOf` in `clock.ts` splits only at the space, so it does
 * not take the range apart. `days` goes with the numeric form: `at: 5, days: 2` covers days 5 and
 * 6. The type does not enforce that pairing.
 */
interface DemoEvent {
  title: LocalizedText
  /** "0 13:00-14:00", or a day for an all-day event. */
  at: number | string
  /** How many days an all-day event lasts. */
  days?: number
  /**
   * In the data below a call has a `url` and no `location`. The type does not tie these fields
   * together, so a new entry has to keep the pattern by itself.
   */
  type?: 'call'
  /**
   * A key, not a name, so it is the same in each language and a misspelt one fails to compile.
   * Left out for private events such as the haircut or the dentist.
   */
  project?: ProjectKey
  location?: LocalizedText
  url?: string
  description?: LocalizedText
  /**
   * Keys again, because the same friend goes by a different name in each language. Titles that
   * mention a friend spell that name out per language and have to be kept in step by hand.
   */
  attendees?: readonly FriendKey[]
  /**
   * Used below only on events with a clock time; the all-day ones leave it out.
   */
  remindBefore?: number
  /** Imported from the connected Google Calendar. */
  isImported?: boolean
}

/**
 * The `.example` top-level domain is reserved, so links built from this base cannot open a real
 * meeting. The base ends with a slash, so the parts appended to it start without one.
 */
const CALL = 'https://meet.tandeo.example/'

/**
 * The list is only roughly chronological: today's 14:00 call stands before the lunch at 13:00, so
 * code that needs time order has to sort. The lunch ends at 13:50 to leave the call free. Some
 * entries have counterparts elsewhere: the call with the test group ends at 19:00 on day -5 and
 * the note about it was last edited at 19:20 that day; the builder comes tomorrow, and the open
 * questions for that visit are in a note from yesterday. The weekday of an entry depends on the
 * day the demo starts, so texts here should not name one.
 */
export const events: readonly DemoEvent[] = [
  {
    title: {
      ru: 'Ужин у Светы и Паши',
      en: 'Dinner at Sophie and Paul’s',
      es: 'Cena con Sofía y Pablo',
    },
    at: '-6 19:00-22:00',
    location: {ru: 'У них дома', en: 'Their place', es: 'En su casa'},
  },
  {
    title: {
      ru: 'Созвон с пробной группой',
      en: 'Call with the test group',
      es: 'Llamada con el grupo de prueba',
    },
    at: '-5 18:00-19:00',
    type: 'call',
    project: 'course',
    url: `${CALL}course-test`,
    attendees: ['marina'],
  },
  {
    title: {ru: 'Замер столешницы', en: 'Worktop measurements', es: 'Medir la encimera'},
    at: '-4 11:00-11:30',
    project: 'kitchen',
    location: {ru: 'Дома', en: 'At home', es: 'En casa'},
  },
  {
    title: {
      ru: 'Съёмка третьего урока',
      en: 'Filming lesson three',
      es: 'Grabación de la tercera lección',
    },
    at: '-2 11:00-14:00',
    project: 'course',
    location: {
      ru: 'Студия на Лесной',
      en: 'Studio on Forest Lane',
      es: 'Estudio de la calle del Bosque',
    },
  },
  {
    title: {ru: 'Стрижка', en: 'Haircut', es: 'Peluquería'},
    at: '-1 18:30-19:30',
    location: {
      ru: 'Салон на углу',
      en: 'The salon on the corner',
      es: 'La peluquería de la esquina',
    },
    isImported: true,
  },
  {
    title: {
      ru: 'Обсудить страницу курса',
      en: 'Talk about the course page',
      es: 'Hablar de la página del curso',
    },
    at: '0 14:00-14:45',
    type: 'call',
    project: 'course',
    url: `${CALL}course-page`,
    description: {
      ru: 'Решаем, что стоит на первом экране: обещание или программа.',
      en: 'We decide what comes first on the page: the promise or the programme.',
      es: 'Decidimos qué va primero en la página: la promesa o el programa.',
    },
    attendees: ['marina', 'igor'],
    remindBefore: 10,
  },
  {
    title: {ru: 'Обед с Леной', en: 'Lunch with Laura', es: 'Comida con Laura'},
    at: '0 13:00-13:50',
    location: {ru: 'Кафе «Сыто»', en: 'Café Plenty', es: 'Café Sabor'},
  },
  {
    title: {
      ru: 'Прораб: проводка и вода',
      en: 'Builder: wiring and water',
      es: 'Jefe de obra: cables y agua',
    },
    at: '1 09:00-09:45',
    project: 'kitchen',
    location: {ru: 'Дома', en: 'At home', es: 'En casa'},
    attendees: ['oleg'],
    remindBefore: 30,
  },
  {
    title: {
      ru: 'Игорь: оплата и договор',
      en: 'Ian: payments and contract',
      es: 'Iván: pagos y contrato',
    },
    at: '1 16:00-16:30',
    type: 'call',
    project: 'course',
    url: `${CALL}payments`,
    attendees: ['igor'],
    remindBefore: 10,
  },
  {
    title: {ru: 'Кино с Олегом', en: 'Cinema with Oliver', es: 'Cine con Óscar'},
    at: '2 20:30-22:40',
    location: {ru: 'Кинотеатр «Заря»', en: 'Aurora cinema', es: 'Cine Aurora'},
    remindBefore: 60,
    isImported: true,
  },
  {
    title: {
      ru: 'Съёмка четвёртого урока',
      en: 'Filming lesson four',
      es: 'Grabación de la cuarta lección',
    },
    at: '3 11:00-14:00',
    project: 'course',
    location: {
      ru: 'Студия на Лесной',
      en: 'Studio on Forest Lane',
      es: 'Estudio de la calle del Bosque',
    },
  },
  {
    title: {ru: 'Родители в гостях', en: 'Mum and Dad are staying', es: 'Mis padres de visita'},
    at: 5,
    days: 2,
  },
  {
    title: {ru: 'Стоматолог', en: 'Dentist', es: 'Dentista'},
    at: '6 09:30-10:30',
    location: {
      ru: 'Клиника на Садовой, кабинет 4',
      en: 'Garden Street clinic, room 4',
      es: 'Clínica de la calle Jardín, consulta 4',
    },
    remindBefore: 90,
    isImported: true,
  },
  {
    title: {
      ru: 'Привезут кухонные шкафы',
      en: 'The kitchen cabinets arrive',
      es: 'Llegan los muebles de la cocina',
    },
    at: '7 10:00-13:00',
    project: 'kitchen',
    location: {ru: 'Дома', en: 'At home', es: 'En casa'},
    description: {
      ru: 'Грузчики поднимают на четвёртый этаж, лифт работает.',
      en: 'The movers carry them up to the fourth floor; the lift works.',
      es: 'Los suben al cuarto piso; el ascensor funciona.',
    },
  },
  {title: {ru: 'День рождения Светы', en: 'Sophie’s birthday', es: 'Cumpleaños de Sofía'}, at: 8},
  {
    title: {
      ru: 'Пробный эфир перед продажами',
      en: 'Trial broadcast before sales open',
      es: 'Directo de prueba antes de abrir la venta',
    },
    at: '9 19:00-20:00',
    type: 'call',
    project: 'course',
    url: `${CALL}live`,
    attendees: ['marina'],
    remindBefore: 30,
  },
]

/**
 * The recurring counterpart of `DemoEvent`. The range is split over two fields here, and there is
 * no all-day form.
 */
interface DemoEventSeries {
  title: LocalizedText
  /**
   * A recurrence rule in iCalendar syntax: `FREQ=WEEKLY;BYDAY=MO,TH` means each Monday and
   * Thursday. The rules below have neither `COUNT` nor `UNTIL`, so they set no end to the series.
   */
  rrule: string
  /**
   * Day and time in the form `momentOf` reads. "-14 10:00" is two weeks ago at 10:00, which gives
   * the series some past. Fourteen days back is the same weekday as today, whichever that is, so
   * it need not be one of the `BYDAY` days.
   */
  starts: string
  /**
   * Only a clock time, without a day: together with the time in `starts` it gives the length, so
   * 10:00 and "10:25" make 25 minutes.
   */
  ends: string
  type?: 'call'
  project?: ProjectKey
  url?: string
  location?: LocalizedText
  attendees?: readonly FriendKey[]
}

/**
 * Unlike the single events, these stay on their weekdays, so their distance from today changes
 * with the day the demo starts. The language lesson is adapted and not translated: it is English
 * in the Russian and Spanish texts but Spanish in the English one, while its link is the same for
 * all. A literal translation would have an English speaker learning English.
 */
export const eventSeries: readonly DemoEventSeries[] = [
  {
    title: {ru: 'Планёрка по курсу', en: 'Course stand-up', es: 'Reunión del curso'},
    rrule: 'FREQ=WEEKLY;BYDAY=MO,TH',
    starts: '-14 10:00',
    ends: '10:25',
    type: 'call',
    project: 'course',
    url: `${CALL}course-weekly`,
    attendees: ['marina', 'igor'],
  },
  {
    title: {ru: 'Английский с Кейт', en: 'Spanish with Carla', es: 'Inglés con Kate'},
    rrule: 'FREQ=WEEKLY;BYDAY=TU,FR',
    starts: '-14 08:30',
    ends: '09:20',
    type: 'call',
    url: `${CALL}english`,
  },
  {
    title: {ru: 'Бассейн', en: 'Swimming', es: 'Piscina'},
    rrule: 'FREQ=WEEKLY;BYDAY=WE',
    starts: '-14 20:00',
    ends: '21:00',
    location: {ru: 'Бассейн «Волна»', en: 'Wave pool', es: 'Piscina La Ola'},
  },
]
