/*
 * Holds the notes of the demo as data: each has a title, a time relative to today and a body put
 * together from the builders in `noteBlocks`. The builders run when the module loads and keep all
 * languages side by side. On the way to the editor a note has to pass through `localize` first and
 * `documentOf` second, because the latter splits plain strings and cannot handle a text that still
 * holds three languages. The notes share their projects, friends and plot with `events.ts` and
 * `assistant.ts`, which is what makes the demo read like one person's life.
 */
import {type Block, bullets, checklist, heading, paragraph, steps} from './noteBlocks'
import type {ProjectKey} from './projects'
import type {LocalizedText} from './localize'

/**
 * Annotating the list with this type, and not with `as const`, makes the compiler check each
 * entry: a missing translation or an unknown project key is an error at the entry itself. The only
 * time kept is that of the last edit, so nothing here says when a note was created. `at` is always
 * a string such as "-5 19:20", because a note needs a clock time; a bare day number, which all-day
 * events use, is not accepted.
 */
interface DemoNote {
  /**
   * Kept apart from `blocks`, so `documentOf` does not see it: the title is not part of the `text`
   * it returns, and `**` or a leading "+" written here would not be interpreted as markup.
   */
  title: LocalizedText
  /** Time of the last edit. */
  at: string
  /**
   * Left out for notes that belong to no project, such as the recipe or the list of presents. As
   * in `events.ts` it is a key, so it stays the same in each language and a misspelling does not
   * compile.
   */
  project?: ProjectKey
  /**
   * Set only where it is true; the other notes omit it instead of saying false, so it reads as
   * `undefined` there. The two pinned notes, the course programme from day -12 and the kitchen
   * measurements from day -8, are older than most of the others and would sit far down in a list
   * sorted by the last edit.
   */
  pinned?: boolean
  /**
   * The order here is the order in the document. One builder call makes one block, so the lines of
   * a list belong in a single call: two calls of `bullets` in a row would give two separate lists.
   * In a checklist "+An example from life" becomes a checked item with the text "An example from
   * life", and a line without the plus an unchecked one. As only one language reaches
   * `documentOf`, the plus and the `**` pairs have to be repeated in all three translations, or an
   * item would be done in one language and open in another.
   */
  blocks: readonly Block[]
}

/**
 * The entries are not sorted by time, so code that needs the latest first has to order them
 * itself. Some are tied to events: the points for lesson four are from today and its filming is on
 * day 3, and the presents were noted a week ago for a birthday on day 8. The Georgia note plans
 * one night in the mountains, and the analyst's advice in `assistant.ts` rests on that, since it
 * calls a car cheaper for two. "0 08:50" can lie ahead if the demo starts earlier: at 07:00
 * `momentOf` still returns 08:50, while `goTo` stops at 07:00.
 */
export const notes: readonly DemoNote[] = [
  {
    title: {ru: 'Программа курса', en: 'Course programme', es: 'Programa del curso'},
    at: '-12 17:40',
    project: 'course',
    pinned: true,
    blocks: [
      paragraph({
        ru: 'Каждый урок заканчивается чем-то, что можно **показать коллеге** в тот же день.',
        en: 'Every lesson ends with something to **show a colleague** the same day.',
        es: 'Cada lección acaba con algo que se puede **enseñar a un colega** el mismo día.',
      }),
      heading({ru: 'Уроки', en: 'Lessons', es: 'Lecciones'}),
      steps(
        {
          ru: 'Почему людям неудобно и как это заметить',
          en: 'Why people struggle, and how to notice',
          es: 'Por qué a la gente le cuesta y cómo notarlo',
        },
        {ru: 'Один экран, одна мысль', en: 'One screen, one thought', es: 'Una pantalla, una idea'},
        {
          ru: 'Тексты на кнопках и в ошибках',
          en: 'Words on buttons and in errors',
          es: 'Textos en botones y errores',
        },
        {
          ru: 'Формы, которые хочется дозаполнить',
          en: 'Forms that people want to finish',
          es: 'Formularios que apetece terminar',
        },
        {
          ru: 'Пустые экраны и первый запуск',
          en: 'Empty screens and the first start',
          es: 'Pantallas vacías y el primer inicio',
        },
        {
          ru: 'Как показать работу и пережить правки',
          en: 'Showing work and surviving feedback',
          es: 'Enseñar el trabajo y sobrevivir a los cambios',
        },
        {
          ru: 'Проверяем на живых людях',
          en: 'Trying it out on real people',
          es: 'Probarlo con personas de verdad',
        },
        {
          ru: 'Собираем всё в один проект',
          en: 'Putting it all into one project',
          es: 'Juntarlo todo en un proyecto',
        },
      ),
      heading({ru: 'Что точно не берём', en: 'What stays out', es: 'Lo que se queda fuera'}),
      bullets(
        {
          ru: 'Обзор программ для рисования',
          en: 'A tour of drawing programs',
          es: 'Un repaso de programas de dibujo',
        },
        {ru: 'Историю дизайна', en: 'The history of design', es: 'La historia del diseño'},
        {ru: 'Тренды года', en: 'This year’s trends', es: 'Las tendencias del año'},
      ),
    ],
  },
  {
    title: {
      ru: 'Четвёртый урок: тезисы',
      en: 'Lesson four: main points',
      es: 'Cuarta lección: ideas',
    },
    at: '0 08:50',
    project: 'course',
    blocks: [
      paragraph({
        ru: 'Начать с формы записи к врачу: **четырнадцать полей**, чтобы узнать время приёма.',
        en: 'Begin with a form for a doctor’s appointment: **fourteen fields** to find out the time.',
        es: 'Empezar con un formulario para pedir cita: **catorce campos** para saber la hora.',
      }),
      checklist(
        {ru: '+Пример из жизни', en: '+An example from life', es: '+Un ejemplo de la vida'},
        {
          ru: '+Три вопроса к каждому полю',
          en: '+Three questions to every field',
          es: '+Tres preguntas para cada campo',
        },
        {
          ru: 'Показать, как форма худеет на глазах',
          en: 'Show the form losing weight',
          es: 'Enseñar cómo adelgaza el formulario',
        },
        {
          ru: 'Задание: сократить свою форму вдвое',
          en: 'Exercise: cut your own form in half',
          es: 'Ejercicio: reducir tu formulario a la mitad',
        },
      ),
      paragraph({
        ru: 'Не забыть сказать, что иногда длинная форма честнее короткой.',
        en: 'Don’t forget to say that a long form is sometimes the more honest one.',
        es: 'No olvidar decir que a veces un formulario largo es más honesto.',
      }),
    ],
  },
  {
    title: {
      ru: 'Что сказала пробная группа',
      en: 'What the test group said',
      es: 'Lo que dijo el grupo de prueba',
    },
    at: '-5 19:20',
    project: 'course',
    blocks: [
      heading({ru: 'Понравилось', en: 'They liked', es: 'Gustó'}),
      bullets(
        {
          ru: 'Примеры из обычных приложений',
          en: 'Examples from everyday apps',
          es: 'Ejemplos de aplicaciones de cada día',
        },
        {
          ru: 'Уроки короче двадцати минут',
          en: 'Lessons under twenty minutes',
          es: 'Lecciones de menos de veinte minutos',
        },
        {
          ru: 'Можно смотреть без звука',
          en: 'That it can be watched without sound',
          es: 'Que se puede ver sin sonido',
        },
      ),
      heading({ru: 'Мешало', en: 'It got in the way', es: 'Molestó'}),
      bullets(
        {
          ru: 'Домашнее задание занимает **больше часа**',
          en: 'Homework takes **more than an hour**',
          es: 'Los deberes llevan **más de una hora**',
        },
        {
          ru: 'Непонятно, куда присылать работу',
          en: 'It isn’t clear where to send the work',
          es: 'No queda claro adónde enviar el trabajo',
        },
        {
          ru: 'Во втором уроке мелкий текст на слайдах',
          en: 'Small print on the slides of lesson two',
          es: 'Letra pequeña en la segunda lección',
        },
      ),
      paragraph({
        ru: 'Паша досмотрел до конца в метро. Считаю это победой.',
        en: 'Paul watched it to the end on the train. I call that a win.',
        es: 'Pablo la vio entera en el metro. Lo considero una victoria.',
      }),
    ],
  },
  {
    title: {ru: 'Кухня: размеры', en: 'Kitchen: measurements', es: 'Cocina: medidas'},
    at: '-8 12:05',
    project: 'kitchen',
    pinned: true,
    blocks: [
      bullets(
        {
          ru: 'Стена с окном: **312 см**',
          en: 'Wall with the window: **312 cm**',
          es: 'Pared de la ventana: **312 cm**',
        },
        {
          ru: 'Стена с плитой: **248 см**',
          en: 'Wall with the stove: **248 cm**',
          es: 'Pared de la placa: **248 cm**',
        },
        {
          ru: 'Высота потолка: 271 см слева, 269 см справа',
          en: 'Ceiling: 271 cm on the left, 269 cm on the right',
          es: 'Techo: 271 cm a la izquierda, 269 cm a la derecha',
        },
        {
          ru: 'До подоконника: 87 см',
          en: 'Up to the windowsill: 87 cm',
          es: 'Hasta el alféizar: 87 cm',
        },
        {
          ru: 'Проём двери: 80 см, холодильник проходит впритык',
          en: 'Doorway: 80 cm, the fridge just fits through',
          es: 'Puerta: 80 cm, la nevera pasa justa',
        },
      ),
      paragraph({
        ru: 'Вода выходит в 40 см от угла. Переносить не стали.',
        en: 'The water comes out 40 cm from the corner. We left it there.',
        es: 'El agua sale a 40 cm de la esquina. La dejamos ahí.',
      }),
    ],
  },
  {
    title: {
      ru: 'Вопросы прорабу',
      en: 'Questions for the builder',
      es: 'Preguntas para el jefe de obra',
    },
    at: '-1 21:10',
    project: 'kitchen',
    blocks: [
      checklist(
        {
          ru: '+Когда сохнет штукатурка и можно ли ускорить',
          en: '+When will the plaster be dry, and can it go faster',
          es: '+Cuándo estará seco el yeso y si se puede acelerar',
        },
        {
          ru: 'Отдельный автомат на духовку',
          en: 'A fuse of its own for the oven',
          es: 'Un automático propio para el horno',
        },
        {
          ru: 'Куда выведут вентиляцию от вытяжки',
          en: 'Where does the air from the hood go',
          es: 'Por dónde sale el aire de la campana',
        },
        {
          ru: 'Кто закрывает щель за батареей',
          en: 'Who closes the gap behind the radiator',
          es: 'Quién tapa el hueco de detrás del radiador',
        },
        {
          ru: 'Сколько мешков мусора входит в цену',
          en: 'How many bags of rubble are in the price',
          es: 'Cuántos sacos de escombro incluye el precio',
        },
      ),
    ],
  },
  {
    title: {ru: 'Дневник пробежек', en: 'Running diary', es: 'Diario de carreras'},
    at: '-3 10:40',
    project: 'running',
    blocks: [
      heading({ru: '10 км без остановки', en: '10 km without a stop', es: '10 km sin parar'}),
      paragraph({
        ru: 'Час десять. Последние два километра считала фонари, помогло.',
        en: 'An hour and ten. Counted lamp posts for the last two kilometres, it helped.',
        es: 'Una hora y diez. Los dos últimos kilómetros conté farolas y ayudó.',
      }),
      heading({ru: '8 км, ветер', en: '8 km, windy', es: '8 km, con viento'}),
      paragraph({
        ru: 'Вышла слишком быстро, на пятом километре пожалела. **Первые десять минут бегу так, чтобы можно было болтать.**',
        en: 'Set off too fast and regretted it at five. **For the first ten minutes I run so that I could chat.**',
        es: 'Salí demasiado rápido y en el quinto me arrepentí. **Los diez primeros minutos corro como si fuera charlando.**',
      }),
      heading({ru: '5 км после работы', en: '5 km after work', es: '5 km después del trabajo'}),
      paragraph({
        ru: 'Не хотела выходить. После пробежки не могла вспомнить почему.',
        en: 'Didn’t want to go. Afterwards I couldn’t remember why.',
        es: 'No quería salir. Después no recordaba por qué.',
      }),
    ],
  },
  {
    title: {
      ru: 'Грузия: куда хочется',
      en: 'Georgia: where we want to go',
      es: 'Georgia: adónde queremos ir',
    },
    at: '-4 22:00',
    project: 'georgia',
    blocks: [
      heading({ru: 'Тбилиси', en: 'Tbilisi', es: 'Tiflis'}),
      bullets(
        {
          ru: 'Серные бани утром, пока нет людей',
          en: 'The sulphur baths in the morning, before the crowds',
          es: 'Los baños de azufre por la mañana, sin gente',
        },
        {
          ru: 'Сухой мост и блошиный рынок',
          en: 'The Dry Bridge and its flea market',
          es: 'El Puente Seco y su mercadillo',
        },
        {
          ru: 'Хинкали там, где нет меню на английском',
          en: 'Dumplings where there is no menu in English',
          es: 'Empanadillas donde no haya carta en inglés',
        },
      ),
      heading({ru: 'Казбеги', en: 'Kazbegi', es: 'Kazbegi'}),
      bullets(
        {ru: 'Дойти до Гергети пешком', en: 'Walk up to Gergeti', es: 'Subir a pie a Gergeti'},
        {
          ru: 'Ночёвка с видом на гору',
          en: 'A night with a view of the mountain',
          es: 'Una noche con vistas a la montaña',
        },
        {
          ru: 'Термос и тёплые носки, даже летом',
          en: 'A flask and warm socks, even in summer',
          es: 'Un termo y calcetines gordos, también en verano',
        },
      ),
      paragraph({
        ru: 'Олег просит один день без планов. Договорились на два.',
        en: 'Oliver asks for one day without plans. We agreed on two.',
        es: 'Óscar pide un día sin planes. Quedamos en dos.',
      }),
    ],
  },
  {
    title: {ru: 'Список вещей в поездку', en: 'Packing list', es: 'Lista para el viaje'},
    at: '-2 23:05',
    project: 'georgia',
    blocks: [
      checklist(
        {ru: 'Паспорта', en: 'Passports', es: 'Pasaportes'},
        {ru: 'Аптечка', en: 'First-aid kit', es: 'Botiquín'},
        {ru: 'Зарядка и переходник', en: 'Charger and adapter', es: 'Cargador y adaptador'},
        {ru: 'Дождевики', en: 'Rain jackets', es: 'Chubasqueros'},
        {ru: 'Кроссовки для гор', en: 'Shoes for the mountains', es: 'Zapatillas de montaña'},
        {
          ru: 'Книга, которую никто не дочитает',
          en: 'A book that nobody will finish',
          es: 'Un libro que nadie terminará',
        },
      ),
    ],
  },
  {
    title: {
      ru: 'Сырники, которые получаются',
      en: 'Ricotta pancakes that work',
      es: 'Tortitas de requesón que salen bien',
    },
    at: '-9 11:15',
    blocks: [
      bullets(
        {ru: 'Творог 9 %, две пачки', en: 'Ricotta, two tubs', es: 'Requesón, dos tarrinas'},
        {ru: 'Одно яйцо', en: 'One egg', es: 'Un huevo'},
        {
          ru: 'Две ложки муки и ещё одна для рук',
          en: 'Two spoons of flour, and one more for your hands',
          es: 'Dos cucharadas de harina y otra para las manos',
        },
        {
          ru: 'Ложка сахара, щепотка соли',
          en: 'A spoon of sugar, a pinch of salt',
          es: 'Una cucharada de azúcar, una pizca de sal',
        },
      ),
      paragraph({
        ru: 'Жарить на **маленьком огне** под крышкой. Если торопиться, внутри будет творог, а снаружи уголь.',
        en: 'Fry over a **low heat** with the lid on. In a hurry you get cheese inside and charcoal outside.',
        es: 'Freír a **fuego lento** con tapa. Con prisas, por dentro queda queso y por fuera carbón.',
      }),
    ],
  },
  {
    title: {ru: 'Подарки', en: 'Presents', es: 'Regalos'},
    at: '-7 20:30',
    blocks: [
      bullets(
        {
          ru: 'Света: керамика из мастерской на Покровке',
          en: 'Sophie: pottery from the workshop on Mill Street',
          es: 'Sofía: cerámica del taller de la calle Molino',
        },
        {
          ru: 'Олег: билет на концерт или нормальный чайник',
          en: 'Oliver: a concert ticket or a decent kettle',
          es: 'Óscar: una entrada de concierto o un hervidor decente',
        },
        {
          ru: 'Мама: фотокнига за прошлый год',
          en: 'Mum: a photo book of last year',
          es: 'Mamá: un álbum de fotos del año pasado',
        },
      ),
    ],
  },
  {
    title: {ru: 'Что посмотреть', en: 'What to watch', es: 'Qué ver'},
    at: '-10 22:45',
    blocks: [
      paragraph({
        ru: 'Советуют друзья, проверять по одному за выходные.',
        en: 'Friends recommend them; try one each weekend.',
        es: 'Recomendados por amigos; probar uno cada fin de semana.',
      }),
      checklist(
        {
          ru: '+Тот документальный фильм про пчёл',
          en: '+That documentary about bees',
          es: '+Aquel documental sobre abejas',
        },
        {
          ru: 'Комедия, на которой плакала Лена',
          en: 'The comedy that made Laura cry',
          es: 'La comedia con la que lloró Laura',
        },
        {
          ru: 'Сериал про маяк, три серии',
          en: 'The series about a lighthouse, three episodes',
          es: 'La serie del faro, tres capítulos',
        },
      ),
    ],
  },
  {
    title: {
      ru: 'Мысли после выходных',
      en: 'Thoughts after the weekend',
      es: 'Ideas después del fin de semana',
    },
    at: '-1 08:20',
    blocks: [
      paragraph({
        ru: 'Лучше всего работается до обеда, а встречи стоят именно там. Попробовать неделю **без звонков до двенадцати**.',
        en: 'I work best before lunch, and that is where the meetings are. Try a week **without calls before noon**.',
        es: 'Trabajo mejor antes de comer, y justo ahí están las reuniones. Probar una semana **sin llamadas antes de las doce**.',
      }),
      paragraph({
        ru: 'И ещё: если задача переезжает третий день подряд, она либо слишком большая, либо не моя.',
        en: 'And: if a task moves for the third day in a row, it’s either too big or not mine.',
        es: 'Y otra cosa: si una tarea se aplaza tres días seguidos, es demasiado grande o no es mía.',
      }),
    ],
  },
]
