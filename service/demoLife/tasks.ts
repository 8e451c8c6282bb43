import type {FriendKey, ProjectKey} from './projects'
import type {LocalizedText} from './localize'

/** Titles of tasks that other demo records refer to. */
export const demoTaskTitles = {
  introduction: {
    ru: 'Записать вступление к четвёртому уроку',
    en: 'Record the introduction to lesson four',
    es: 'Grabar la introducción de la cuarta lección',
  },
  electrician: {
    ru: 'Ответить электрику про розетки у плиты',
    en: 'Answer the electrician about the sockets by the stove',
    es: 'Responder al electricista sobre los enchufes de la placa',
  },
  coursePage: {
    ru: 'Посмотреть макет страницы курса от Марины',
    en: 'Look at Maya’s draft of the course page',
    es: 'Ver el boceto de Marta para la página del curso',
  },
  easyRun: {
    ru: 'Пробежать 6 км в лёгком темпе',
    en: 'Run 6 km at an easy pace',
    es: 'Correr 6 km a ritmo suave',
  },
  estimate: {
    ru: 'Отправить Игорю смету на монтаж',
    en: 'Send Ian the estimate for editing',
    es: 'Enviar a Iván el presupuesto del montaje',
  },
  grout: {
    ru: 'Выбрать затирку для фартука',
    en: 'Choose the grout for the splashback',
    es: 'Elegir la lechada para los azulejos',
  },
  carOrTransfer: {
    ru: 'Сравнить аренду машины и трансфер до Казбеги',
    en: 'Compare a rental car and a transfer to Kazbegi',
    es: 'Comparar coche de alquiler y traslado a Kazbegi',
  },
  hotel: {
    ru: 'Забронировать отель в Тбилиси',
    en: 'Book a hotel in Tbilisi',
    es: 'Reservar hotel en Tiflis',
  },
} satisfies Record<string, LocalizedText>

interface DemoTask {
  title: LocalizedText
  description?: LocalizedText
  project?: ProjectKey
  /** A day, or a day with a time: "0 18:30". */
  at?: number | string
  deadline?: number | string
  priority?: 'low' | 'medium' | 'high' | 'urgent'
  minutes?: number
  /** When the task was completed. */
  done?: number | string
  assignee?: FriendKey
  remindBefore?: number
  repeats?: 'daily' | 'monthly' | 'yearly'
  /** A subtask that starts with "+" is completed. */
  subtasks?: readonly LocalizedText[]
}

export const tasks: readonly DemoTask[] = [
  // Today
  {
    title: demoTaskTitles.introduction,
    description: {
      ru: 'Две минуты, без суфлёра. Если с третьего дубля не вышло, переписать текст.',
      en: 'Two minutes, no teleprompter. If the third take fails, rewrite the text.',
      es: 'Dos minutos, sin teleprónter. Si la tercera toma no sale, reescribir el texto.',
    },
    project: 'course',
    at: '0 10:30',
    minutes: 60,
    priority: 'high',
    remindBefore: 15,
    subtasks: [
      {
        ru: '+Набросать тезисы',
        en: '+Sketch the main points',
        es: '+Apuntar las ideas principales',
      },
      {ru: 'Проверить звук', en: 'Check the sound', es: 'Probar el sonido'},
      {ru: 'Снять три дубля', en: 'Film three takes', es: 'Grabar tres tomas'},
    ],
  },
  {
    title: demoTaskTitles.electrician,
    description: {
      ru: 'Ему нужна высота: 95 см от пола или над столешницей.',
      en: 'He needs the height: 95 cm from the floor, or above the worktop.',
      es: 'Necesita la altura: 95 cm desde el suelo o por encima de la encimera.',
    },
    project: 'kitchen',
    at: '0 12:15',
    minutes: 10,
    priority: 'urgent',
  },
  {
    title: demoTaskTitles.coursePage,
    project: 'course',
    at: '0 15:00',
    minutes: 40,
    priority: 'medium',
    deadline: 1,
  },
  {
    title: {ru: 'Купить корм Мурке', en: 'Buy food for Misty', es: 'Comprar comida para Misi'},
    description: {
      ru: 'Тот, что с индейкой. Другой она игнорирует.',
      en: 'The one with turkey. She ignores any other.',
      es: 'La de pavo. Las demás ni las mira.',
    },
    at: 0,
    priority: 'low',
  },
  {
    title: {
      ru: 'Забрать посылку из пункта выдачи',
      en: 'Collect the parcel',
      es: 'Recoger el paquete',
    },
    at: 0,
    deadline: 2,
    minutes: 20,
  },
  {
    title: demoTaskTitles.easyRun,
    project: 'running',
    at: '0 19:00',
    minutes: 45,
    priority: 'medium',
    remindBefore: 30,
  },
  {
    title: {ru: 'Позвонить маме', en: 'Call Mum', es: 'Llamar a mamá'},
    at: '0 20:30',
    minutes: 30,
    repeats: 'daily',
  },
  {
    title: {
      ru: 'Разобрать почту до пустого ящика',
      en: 'Clear the inbox down to nothing',
      es: 'Dejar el correo a cero',
    },
    at: '0 09:15',
    minutes: 25,
    done: '0 09:40',
  },

  // Overdue
  {
    title: demoTaskTitles.estimate,
    description: {
      ru: 'Он ждёт две цифры: с титрами и без.',
      en: 'He is waiting for two figures: with and without captions.',
      es: 'Espera dos cifras: con subtítulos y sin ellos.',
    },
    project: 'course',
    at: '-1 17:00',
    priority: 'high',
    minutes: 30,
  },
  {
    title: {
      ru: 'Продлить абонемент в бассейн',
      en: 'Renew the pool pass',
      es: 'Renovar el abono de la piscina',
    },
    at: -3,
    priority: 'low',
    minutes: 10,
  },
  {
    title: demoTaskTitles.grout,
    project: 'kitchen',
    at: -2,
    minutes: 20,
    subtasks: [
      {
        ru: '+Приложить образцы к плитке',
        en: '+Hold the samples against the tiles',
        es: '+Comparar las muestras con el azulejo',
      },
      {ru: 'Спросить Олега', en: 'Ask Oliver', es: 'Preguntar a Óscar'},
    ],
  },

  // Upcoming
  {
    title: {
      ru: 'Смонтировать третий урок',
      en: 'Edit lesson three',
      es: 'Montar la tercera lección',
    },
    project: 'course',
    at: '1 11:00',
    deadline: '3 18:00',
    minutes: 120,
    priority: 'high',
    subtasks: [
      {ru: 'Вырезать паузы', en: 'Cut the pauses', es: 'Cortar las pausas'},
      {
        ru: 'Добавить примеры на экран',
        en: 'Put the examples on the screen',
        es: 'Poner los ejemplos en pantalla',
      },
      {ru: 'Выровнять звук', en: 'Even out the sound', es: 'Igualar el sonido'},
      {
        ru: 'Отдать Марине на просмотр',
        en: 'Give it to Maya to watch',
        es: 'Pasársela a Marta para que la vea',
      },
    ],
  },
  {
    title: {
      ru: 'Написать письмо для списка ожидания',
      en: 'Write to the waiting list',
      es: 'Escribir a la lista de espera',
    },
    description: {
      ru: 'Коротко: что внутри, когда старт, почему мест всего тридцать.',
      en: 'Short: what is inside, when it starts, why there are only thirty places.',
      es: 'Breve: qué incluye, cuándo empieza y por qué solo hay treinta plazas.',
    },
    project: 'course',
    at: '2 10:00',
    minutes: 50,
    priority: 'medium',
    assignee: 'marina',
  },
  {
    title: {
      ru: 'Подготовить домашние задания к урокам 5 и 6',
      en: 'Prepare the homework for lessons 5 and 6',
      es: 'Preparar los deberes de las lecciones 5 y 6',
    },
    project: 'course',
    at: 4,
    minutes: 90,
  },
  {
    title: {ru: 'Настроить приём оплаты', en: 'Set up payments', es: 'Configurar los pagos'},
    project: 'course',
    deadline: 8,
    priority: 'high',
    assignee: 'igor',
  },
  {
    title: {
      ru: 'Попросить отзывы у пробной группы',
      en: 'Ask the test group for reviews',
      es: 'Pedir opiniones al grupo de prueba',
    },
    project: 'course',
    at: '3 16:00',
    minutes: 20,
  },
  {
    title: {
      ru: 'Придумать, чем закончится последний урок',
      en: 'Think of an ending for the last lesson',
      es: 'Pensar cómo acaba la última lección',
    },
    project: 'course',
    priority: 'low',
  },
  {
    title: {
      ru: 'Принять работу у штукатуров',
      en: 'Check the plasterers’ work',
      es: 'Revisar el trabajo de los yeseros',
    },
    description: {
      ru: 'Проверить углы уровнем и пройтись лампой вдоль стены.',
      en: 'Hold a level to the corners and shine a lamp along the wall.',
      es: 'Comprobar las esquinas con el nivel y pasar una lámpara por la pared.',
    },
    project: 'kitchen',
    at: '2 18:30',
    minutes: 40,
    priority: 'high',
    remindBefore: 60,
  },
  {
    title: {ru: 'Заказать столешницу', en: 'Order the worktop', es: 'Encargar la encimera'},
    project: 'kitchen',
    deadline: '5 12:00',
    priority: 'high',
    minutes: 30,
    subtasks: [
      {ru: '+Сравнить дуб и кварц', en: '+Compare oak and quartz', es: '+Comparar roble y cuarzo'},
      {
        ru: 'Уточнить вырез под мойку',
        en: 'Check the cut-out for the sink',
        es: 'Confirmar el hueco del fregadero',
      },
      {ru: 'Внести предоплату', en: 'Pay the deposit', es: 'Pagar la señal'},
    ],
  },
  {
    title: {
      ru: 'Договориться о вывозе старой плиты',
      en: 'Have the old stove taken away',
      es: 'Organizar la recogida de la cocina vieja',
    },
    project: 'kitchen',
    at: 5,
    minutes: 15,
    assignee: 'oleg',
  },
  {
    title: {
      ru: 'Найти мастера по установке вытяжки',
      en: 'Find somebody to fit the cooker hood',
      es: 'Buscar a alguien que instale la campana',
    },
    project: 'kitchen',
    at: 7,
    assignee: 'oleg',
  },
  {title: {ru: 'Выбрать смеситель', en: 'Choose a tap', es: 'Elegir el grifo'}, project: 'kitchen'},
  {
    title: {
      ru: 'Длинная пробежка: 12 км вдоль набережной',
      en: 'Long run: 12 km along the river',
      es: 'Tirada larga: 12 km junto al río',
    },
    project: 'running',
    at: '4 08:30',
    minutes: 90,
    priority: 'medium',
  },
  {
    title: {
      ru: 'Купить вторую пару кроссовок',
      en: 'Buy a second pair of running shoes',
      es: 'Comprar otro par de zapatillas',
    },
    description: {
      ru: 'На полразмера больше обычных.',
      en: 'Half a size larger than usual.',
      es: 'Media talla más de lo normal.',
    },
    project: 'running',
    at: 6,
  },
  {
    title: {
      ru: 'Получить справку для забега',
      en: 'Get the medical certificate for the race',
      es: 'Conseguir el certificado médico para la carrera',
    },
    project: 'running',
    deadline: 12,
    priority: 'high',
    subtasks: [
      {ru: 'Записаться к врачу', en: 'Make a doctor’s appointment', es: 'Pedir cita con el médico'},
      {ru: 'Сделать ЭКГ', en: 'Have an ECG', es: 'Hacerme un electrocardiograma'},
    ],
  },
  {
    title: demoTaskTitles.hotel,
    project: 'georgia',
    deadline: 6,
    priority: 'medium',
    minutes: 40,
  },
  {
    title: demoTaskTitles.carOrTransfer,
    description: {
      ru: 'Два человека, два рюкзака, одна ночёвка в горах. Важнее спокойная дорога, чем цена.',
      en: 'Two people, two backpacks, one night in the mountains. A calm journey matters more than the price.',
      es: 'Dos personas, dos mochilas, una noche en la montaña. Importa más un viaje tranquilo que el precio.',
    },
    project: 'georgia',
    at: -1,
    minutes: 60,
  },
  {
    title: {
      ru: 'Проверить срок загранпаспортов',
      en: 'Check when the passports expire',
      es: 'Mirar cuándo caducan los pasaportes',
    },
    project: 'georgia',
    at: 1,
    minutes: 5,
    priority: 'high',
  },
  {
    title: {
      ru: 'Спросить Лену, с кем оставить кошку',
      en: 'Ask Laura who could look after the cat',
      es: 'Preguntar a Laura con quién dejar a la gata',
    },
    project: 'georgia',
    at: 9,
  },
  {
    title: {
      ru: 'Записаться к стоматологу',
      en: 'Make a dentist’s appointment',
      es: 'Pedir cita con el dentista',
    },
    at: 3,
    minutes: 10,
    priority: 'medium',
  },
  {
    title: {
      ru: 'Передать показания счётчиков',
      en: 'Send in the meter readings',
      es: 'Enviar la lectura de los contadores',
    },
    at: 6,
    repeats: 'monthly',
    minutes: 5,
  },
  {
    title: {
      ru: 'Поздравить Свету с днём рождения',
      en: 'Wish Sophie a happy birthday',
      es: 'Felicitar a Sofía por su cumpleaños',
    },
    at: '8 10:00',
    repeats: 'yearly',
    remindBefore: 60,
  },
  {
    title: {
      ru: 'Сдать зимние куртки в химчистку',
      en: 'Take the winter coats to the cleaner’s',
      es: 'Llevar los abrigos a la tintorería',
    },
    at: 10,
    priority: 'low',
  },

  // Without a date
  {
    title: {
      ru: 'Книга о том, как рассказывать истории',
      en: 'The book about telling stories',
      es: 'El libro sobre cómo contar historias',
    },
    description: {
      ru: 'Марина советовала. Спросить название.',
      en: 'Maya recommended it. Ask what it is called.',
      es: 'Lo recomendó Marta. Preguntarle el título.',
    },
  },
  {
    title: {
      ru: 'Починить молнию на рюкзаке',
      en: 'Mend the zip on the backpack',
      es: 'Arreglar la cremallera de la mochila',
    },
    priority: 'low',
  },
  {
    title: {
      ru: 'Придумать подарок Олегу',
      en: 'Think of a present for Oliver',
      es: 'Pensar un regalo para Óscar',
    },
  },

  // Completed
  {
    title: {ru: 'Оплатить интернет', en: 'Pay for the internet', es: 'Pagar internet'},
    at: -1,
    done: '-1 13:05',
  },
  {
    title: {ru: 'Снять третий урок', en: 'Film lesson three', es: 'Grabar la tercera lección'},
    project: 'course',
    at: '-2 11:00',
    minutes: 150,
    done: '-2 15:20',
    priority: 'high',
  },
  {
    title: {
      ru: 'Утвердить программу курса',
      en: 'Settle the course programme',
      es: 'Cerrar el programa del curso',
    },
    project: 'course',
    at: -13,
    done: '-12 18:10',
  },
  {
    title: {
      ru: 'Купить билеты до Тбилиси',
      en: 'Buy the tickets to Tbilisi',
      es: 'Comprar los billetes a Tiflis',
    },
    project: 'georgia',
    at: -4,
    done: '-4 21:45',
    priority: 'high',
  },
  {
    title: {
      ru: 'Выбрать плитку для фартука',
      en: 'Choose tiles for the splashback',
      es: 'Elegir los azulejos de la cocina',
    },
    project: 'kitchen',
    at: -6,
    done: '-5 19:30',
  },
  {
    title: {
      ru: 'Пробежать 10 км без остановки',
      en: 'Run 10 km without a stop',
      es: 'Correr 10 km sin parar',
    },
    project: 'running',
    at: '-3 09:00',
    minutes: 70,
    done: '-3 10:15',
  },
]

interface DemoTaskSeries {
  title: LocalizedText
  project?: ProjectKey
  rrule: string
  /** Day and time of the first occurrence. */
  starts: string
  minutes?: number
  priority?: DemoTask['priority']
}

/** All occurrences before today are completed. */
export const taskSeries: readonly DemoTaskSeries[] = [
  {
    title: {ru: 'Растяжка', en: 'Stretching', es: 'Estiramientos'},
    project: 'running',
    rrule: 'FREQ=DAILY',
    starts: '-5 07:45',
    minutes: 15,
  },
  {
    title: {
      ru: 'Разобрать неделю и выбрать главное на следующую',
      en: 'Look back at the week and choose what matters in the next one',
      es: 'Repasar la semana y elegir lo importante de la próxima',
    },
    rrule: 'FREQ=WEEKLY;BYDAY=SU',
    starts: '0 18:00',
    minutes: 40,
    priority: 'medium',
  },
  {
    title: {ru: 'Полить цветы', en: 'Water the plants', es: 'Regar las plantas'},
    rrule: 'FREQ=DAILY;INTERVAL=3',
    starts: '1 09:00',
    minutes: 10,
    priority: 'low',
  },
]
