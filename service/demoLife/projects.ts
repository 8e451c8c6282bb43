/** The demo account's projects. Days count from today, so that every project is always under way. */

import type {LocalizedText} from './localize'

export type ProjectKey = 'course' | 'kitchen' | 'running' | 'georgia'
export type FriendKey = 'marina' | 'igor' | 'oleg'

export const demoFriends: Record<FriendKey, {name: LocalizedText; email: LocalizedText}> = {
  marina: {
    name: {ru: 'Марина Ковалёва', en: 'Maya Bennett', es: 'Marta Vidal'},
    email: {
      ru: 'marina@tandeo.example',
      en: 'maya@tandeo.example',
      es: 'marta@tandeo.example',
    },
  },
  igor: {
    name: {ru: 'Игорь Дементьев', en: 'Ian Doyle', es: 'Iván Duarte'},
    email: {
      ru: 'igor@tandeo.example',
      en: 'ian@tandeo.example',
      es: 'ivan@tandeo.example',
    },
  },
  oleg: {
    name: {ru: 'Олег Соколов', en: 'Oliver Collins', es: 'Óscar Navarro'},
    email: {
      ru: 'oleg@tandeo.example',
      en: 'oliver@tandeo.example',
      es: 'oscar@tandeo.example',
    },
  },
}

interface DemoPhase {
  title: LocalizedText
  result: LocalizedText
  weeks: number
  status: 'done' | 'current' | 'planned'
  /** The planned end, in days from today. */
  ends: number
}

interface DemoProject {
  name: LocalizedText
  goal: LocalizedText
  type: 'Personal' | 'Work'
  colors: readonly [color: string, bgColor: string, borderColor: string]
  members?: Partial<Record<FriendKey, 'editor' | 'viewer'>>
  phases: readonly DemoPhase[]
}

export const projects: Record<ProjectKey, DemoProject> = {
  course: {
    name: {ru: 'Курс по интерфейсам', en: 'Interface design course', es: 'Curso de interfaces'},
    goal: {
      ru: 'Набрать первый поток из 30 человек и довести до конца хотя бы 25',
      en: 'Fill the first group with 30 people and see at least 25 of them through',
      es: 'Reunir un primer grupo de 30 personas y que al menos 25 lleguen al final',
    },
    type: 'Work',
    colors: ['#6B4FB3', '#F3EFFB', '#D5C8F0'],
    members: {marina: 'editor', igor: 'viewer'},
    phases: [
      {
        title: {ru: 'Программа', en: 'Programme', es: 'Programa'},
        result: {
          ru: 'Восемь уроков с понятным результатом у каждого',
          en: 'Eight lessons, each with a clear result',
          es: 'Ocho lecciones, cada una con un resultado claro',
        },
        weeks: 3,
        status: 'done',
        ends: -12,
      },
      {
        title: {ru: 'Съёмка', en: 'Filming', es: 'Grabación'},
        result: {
          ru: 'Все уроки сняты и смонтированы',
          en: 'All lessons are filmed and edited',
          es: 'Todas las lecciones están grabadas y montadas',
        },
        weeks: 4,
        status: 'current',
        ends: 10,
      },
      {
        title: {ru: 'Продажи', en: 'Sales', es: 'Ventas'},
        result: {
          ru: 'Страница курса работает, первые 30 мест заняты',
          en: 'The course page works, and the first 30 places are taken',
          es: 'La página del curso funciona y las primeras 30 plazas están ocupadas',
        },
        weeks: 3,
        status: 'planned',
        ends: 31,
      },
      {
        title: {ru: 'Первый поток', en: 'First group', es: 'Primer grupo'},
        result: {
          ru: 'Выпуск и отзывы, с которыми не стыдно запускать второй',
          en: 'A final show, and reviews good enough to start a second group',
          es: 'Una muestra final y opiniones con las que dé gusto abrir el segundo',
        },
        weeks: 6,
        status: 'planned',
        ends: 73,
      },
    ],
  },
  kitchen: {
    name: {ru: 'Новая кухня', en: 'New kitchen', es: 'Cocina nueva'},
    goal: {
      ru: 'Готовить на своей плите, а не в мультиварке на подоконнике',
      en: 'Cook on a stove of our own, not in a slow cooker on the windowsill',
      es: 'Cocinar en nuestra propia placa y no en una olla eléctrica en el alféizar',
    },
    type: 'Personal',
    colors: ['#A8581F', '#FDF3EA', '#F0CFB0'],
    members: {oleg: 'editor'},
    phases: [
      {
        title: {ru: 'Проект и замеры', en: 'Plan and measurements', es: 'Plano y medidas'},
        result: {
          ru: 'План с розетками и утверждённая смета',
          en: 'A plan with all sockets and an agreed estimate',
          es: 'Un plano con los enchufes y un presupuesto aprobado',
        },
        weeks: 2,
        status: 'done',
        ends: -20,
      },
      {
        title: {ru: 'Стены и проводка', en: 'Walls and wiring', es: 'Paredes e instalación'},
        result: {
          ru: 'Ровные стены, новая проводка, вода выведена под раковину',
          en: 'Even walls, new wiring, water where the sink will be',
          es: 'Paredes lisas, cables nuevos y agua donde irá el fregadero',
        },
        weeks: 4,
        status: 'current',
        ends: 6,
      },
      {
        title: {
          ru: 'Гарнитур и техника',
          en: 'Cabinets and appliances',
          es: 'Muebles y electrodomésticos',
        },
        result: {
          ru: 'Шкафы собраны, техника подключена',
          en: 'The cabinets are up, the appliances are connected',
          es: 'Los muebles están montados y los aparatos, conectados',
        },
        weeks: 3,
        status: 'planned',
        ends: 27,
      },
    ],
  },
  running: {
    name: {ru: 'Первый полумарафон', en: 'First half marathon', es: 'Primera media maratón'},
    goal: {
      ru: 'Пробежать 21,1 км и улыбаться на финише',
      en: 'Run 21.1 km and smile at the finish',
      es: 'Correr 21,1 km y llegar a la meta con una sonrisa',
    },
    type: 'Personal',
    colors: ['#2C7A56', '#EDF8F2', '#BCE3CE'],
    phases: [
      {
        title: {ru: 'База', en: 'Base', es: 'Base'},
        result: {
          ru: 'Три пробежки в неделю без боли в коленях',
          en: 'Three runs a week without sore knees',
          es: 'Tres salidas por semana sin dolor de rodillas',
        },
        weeks: 6,
        status: 'done',
        ends: -8,
      },
      {
        title: {ru: 'Длинные дистанции', en: 'Long distances', es: 'Distancias largas'},
        result: {
          ru: 'Пробежать 16 км в спокойном темпе',
          en: 'Run 16 km at an easy pace',
          es: 'Correr 16 km a un ritmo cómodo',
        },
        weeks: 6,
        status: 'current',
        ends: 34,
      },
      {
        title: {ru: 'Старт', en: 'Race day', es: 'La carrera'},
        result: {
          ru: 'Выспаться и не бежать первый километр',
          en: 'Sleep well and don’t race the first kilometre',
          es: 'Dormir bien y no salir a tope el primer kilómetro',
        },
        weeks: 2,
        status: 'planned',
        ends: 48,
      },
    ],
  },
  georgia: {
    name: {ru: 'Отпуск в Грузии', en: 'Holiday in Georgia', es: 'Vacaciones en Georgia'},
    goal: {
      ru: 'Десять дней вдвоём: Тбилиси, Казбеги и немного ничего',
      en: 'Ten days for the two of us: Tbilisi, Kazbegi and a bit of nothing',
      es: 'Diez días para los dos: Tiflis, Kazbegi y un poco de nada',
    },
    type: 'Personal',
    colors: ['#2F6DB5', '#EEF5FD', '#BFD8F2'],
    members: {oleg: 'editor'},
    phases: [
      {
        title: {ru: 'Билеты и жильё', en: 'Tickets and rooms', es: 'Billetes y alojamiento'},
        result: {
          ru: 'Перелёт и все ночёвки забронированы',
          en: 'The flight and every night are booked',
          es: 'El vuelo y todas las noches están reservados',
        },
        weeks: 2,
        status: 'current',
        ends: 9,
      },
      {
        title: {ru: 'Маршрут', en: 'Route', es: 'Ruta'},
        result: {
          ru: 'План по дням, в котором есть место для лени',
          en: 'A day-by-day plan with room for being lazy',
          es: 'Un plan por días con sitio para la pereza',
        },
        weeks: 2,
        status: 'planned',
        ends: 25,
      },
      {
        title: {ru: 'Сборы', en: 'Packing', es: 'Equipaje'},
        result: {
          ru: 'Рюкзаки до 10 кг',
          en: 'Backpacks under 10 kg',
          es: 'Mochilas de menos de 10 kg',
        },
        weeks: 1,
        status: 'planned',
        ends: 40,
      },
    ],
  },
}
