/*
 * Supplies the ready-made content for the assistant side of the demo: the agents, one finished
 * answer, a plan for today and some past conversations, written out in Russian, English and
 * Spanish. It is data that is built once, when the module loads; the only calls are to the block
 * builders from `noteBlocks`. Tasks are referred to through `demoTaskTitles`, so a title is worded
 * in one place and cannot drift between the task and its mention here. The texts tell one story
 * with `events.ts` and `notes.ts`, so a change of plot in one place usually needs a matching
 * change in the others. `localize` can reduce these values to a single language.
 */
import {demoTaskTitles} from './tasks'
import {bullets, heading, paragraph} from './noteBlocks'

/**
 * The instructions are phrased as the user would give them ("Keep my tone"), not as a description
 * of the agent. The analyst's are borne out by the two constants below: the finished answer opens
 * with its conclusion, and the task with a vague title leads to questions because the agent is
 * told to ask when something is missing. Rewording them means checking that those examples still
 * fit. `as const` keeps the avatar names as literal types and makes the entries read-only. `name`
 * and `instructions` each hold all three languages, while `avatar` is one plain string that
 * `localize` passes through unchanged.
 */
export const agents = {
  analyst: {
    name: {ru: 'Аналитик', en: 'Analyst', es: 'Analista'},
    instructions: {
      ru: 'Сравнивай варианты по цене, времени и риску. Начинай с вывода, таблицу оставляй на потом. Если данных не хватает, спроси.',
      en: 'Compare options by price, time and risk. Begin with the conclusion and leave the table for later. If something is missing, ask.',
      es: 'Compara opciones por precio, tiempo y riesgo. Empieza por la conclusión y deja la tabla para después. Si faltan datos, pregunta.',
    },
    avatar: 'tandeo-agent-avatar-03',
  },
  editor: {
    name: {ru: 'Редактор', en: 'Editor', es: 'Editora'},
    instructions: {
      ru: 'Пиши просто и коротко. Убирай вводные слова и обещания, которые нельзя проверить. Сохраняй мой тон.',
      en: 'Write simply and briefly. Leave out filler and promises that nobody can check. Keep my tone.',
      es: 'Escribe de forma sencilla y breve. Quita el relleno y las promesas que no se pueden comprobar. Mantén mi tono.',
    },
    avatar: 'tandeo-agent-avatar-08',
  },
} as const

/** The task that was assigned to the analyst agent yesterday, with the agent's result. */
export const finishedByAgent = {
  task: demoTaskTitles.carOrTransfer,
  blocks: [
    paragraph({
      ru: '**Вывод:** берите трансфер. На одну ночёвку он спокойнее, а разница в цене небольшая.',
      en: '**In short:** take the transfer. For one night it is calmer, and the price hardly differs.',
      es: '**En resumen:** mejor el traslado. Para una noche es más tranquilo y el precio apenas cambia.',
    }),
    heading({ru: 'Трансфер', en: 'Transfer', es: 'Traslado'}),
    bullets(
      {
        ru: 'Около трёх часов в пути, водитель ждёт на смотровых площадках',
        en: 'About three hours, and the driver waits at the viewpoints',
        es: 'Unas tres horas; el conductor espera en los miradores',
      },
      {
        ru: 'Не нужно думать о перевале и парковке',
        en: 'No need to think about the pass or parking',
        es: 'Sin pensar en el puerto ni en aparcar',
      },
      {
        ru: 'Обратно удобнее выезжать после обеда',
        en: 'The way back is easier after lunch',
        es: 'La vuelta es más cómoda después de comer',
      },
    ),
    heading({ru: 'Своя машина', en: 'A car of your own', es: 'Coche propio'}),
    bullets(
      {
        ru: 'Выгоднее, если ехать дальше Казбеги или жить там две ночи',
        en: 'Cheaper if you go on beyond Kazbegi or stay two nights',
        es: 'Compensa si seguís más allá de Kazbegi o dormís dos noches',
      },
      {
        ru: 'Нужен залог и полный привод, дорога местами крутая',
        en: 'It takes a deposit and four-wheel drive; parts of the road are steep',
        es: 'Hace falta fianza y tracción total; hay tramos empinados',
      },
    ),
    paragraph({
      ru: 'Проверьте прогноз за день до выезда: в плохую погоду перевал закрывают.',
      en: 'Check the forecast the day before: in bad weather the pass is closed.',
      es: 'Mirad el pronóstico el día antes: con mal tiempo cierran el puerto.',
    }),
  ],
}

/** Assigned to the analyst agent this morning. Its title is too vague, so the agent asks questions. */
export const taskWithAgentQuestions = demoTaskTitles.hotel

/**
 * The headline, the reasons and the two lists describe the same day and have to be edited
 * together. The first reason explains why `introduction` leads `primary`, the second why
 * `electrician` is there, and the third why `coursePage` is left for `secondary`, after the call;
 * `events.ts` has that call today from 14:00 to 14:45. `estimatedMinutes` is a written number and
 * is not added up here, so adding or removing a task does not change it. The order inside
 * `primary` and `secondary` carries meaning too, as the headline promises the lesson before the
 * kitchen and the run last.
 */
export const dayPlan = {
  strategy: 'realistic',
  headline: {
    ru: 'Сначала урок, потом кухня, вечером пробежка',
    en: 'The lesson first, then the kitchen, and a run in the evening',
    es: 'Primero la lección, luego la cocina y por la tarde a correr',
  },
  estimatedMinutes: 155,
  reasons: [
    {
      ru: 'Запись урока держит монтаж, поэтому она первая',
      en: 'Editing waits for the recording, so it comes first',
      es: 'El montaje espera la grabación, así que va primero',
    },
    {
      ru: 'Электрик ждёт ответа, это десять минут',
      en: 'The electrician is waiting; it takes ten minutes',
      es: 'El electricista espera respuesta; son diez minutos',
    },
    {
      ru: 'После созвона останется сил на макет, но не на новую съёмку',
      en: 'After the call there will be energy for the draft, but not for more filming',
      es: 'Tras la llamada quedarán fuerzas para el boceto, pero no para grabar más',
    },
  ],
  primary: [demoTaskTitles.introduction, demoTaskTitles.electrician],
  secondary: [demoTaskTitles.coursePage, demoTaskTitles.easyRun],
} as const

/**
 * Messages carry no author. The texts alternate, the user's question first and the assistant's
 * answer second, so position alone tells who speaks: indexes 0 and 2 are the user, 1 and 3 the
 * assistant. Inserting or dropping a single message would swap the roles of those after it. `at`
 * has the form that `clock.ts` reads, so "-3 12:10" is three days ago at 12:10. `project` is
 * present only where the chat belongs to one. The second chat treats swimming as fixed on
 * Wednesday, which holds because that series in `events.ts` repeats with `BYDAY=WE`.
 */
export const chats = [
  {
    title: {
      ru: 'С чего начать продажи курса',
      en: 'Where to start selling the course',
      es: 'Por dónde empezar a vender el curso',
    },
    at: '-3 12:10',
    project: 'course',
    messages: [
      {
        ru: 'С чего начать продажи, если у меня пока 140 человек в списке ожидания?',
        en: 'Where do I start selling with 140 people on the waiting list?',
        es: '¿Por dónde empiezo a vender si tengo 140 personas en la lista de espera?',
      },
      {
        ru: 'Начните с них. Напишите одно честное письмо: что человек сможет после курса, когда старт и сколько мест. Страницу и рекламу подключайте, когда увидите первые ответы.',
        en: 'Start with them. Write one honest letter: what people will be able to do after the course, when it starts and how many places there are. Bring in the page and ads once you see the first answers.',
        es: 'Empieza por ellas. Escribe una carta honesta: qué sabrán hacer después del curso, cuándo empieza y cuántas plazas hay. Deja la página y los anuncios para cuando veas las primeras respuestas.',
      },
      {ru: 'А если никто не ответит?', en: 'And if nobody answers?', es: '¿Y si nadie contesta?'},
      {
        ru: 'Тогда вы узнаете об этом за день, а не за месяц. Спросите пятерых лично, что их остановило, и поправьте письмо.',
        en: 'Then you will know within a day, not a month. Ask five of them in person what held them back, and improve the letter.',
        es: 'Entonces lo sabrás en un día y no en un mes. Pregunta a cinco en persona qué les frenó y mejora la carta.',
      },
    ],
  },
  {
    title: {ru: 'Разгрузить среду', en: 'Make Wednesday lighter', es: 'Aligerar el miércoles'},
    at: '-1 09:05',
    messages: [
      {
        ru: 'В среду слишком много всего. Что можно сдвинуть?',
        en: 'Wednesday is too full. What can I move?',
        es: 'El miércoles está demasiado lleno. ¿Qué puedo mover?',
      },
      {
        ru: 'Бассейн и созвон оставьте, они привязаны ко времени. Столешницу можно выбрать в четверг: срок у неё позже.',
        en: 'Keep the swimming and the call, they have fixed times. The worktop can wait until Thursday: it is due later.',
        es: 'Deja la piscina y la llamada, que tienen hora fija. La encimera puede esperar al jueves: su plazo es posterior.',
      },
    ],
  },
] as const
