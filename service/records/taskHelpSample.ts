/** Questions and results of task help. There is no AI, so they are always the same. */
import type {ServiceLocale} from '../types'
import type {Fields} from './table'

interface Option {
  id: string
  label: string
}

export interface Question {
  id: string
  text: string
  type: 'single_select' | 'multi_select' | 'textarea'
  required?: boolean
  allowSkip?: boolean
  placeholder?: string
  options: Option[]
}

interface HelpTexts {
  questionsReady: string
  planReady: string
  failed: string
  isRunning: string
  message: string
  questions: Question[]
  explain: (title: string, answers: readonly string[]) => string
  approach: string
  steps: {id: string; title: string; description?: string}[]
  subtasks: {id: string; title: string; description?: string}[]
  criteria: string[]
  warnings: string[]
  sources: {title: string; url?: string}[]
}

const DEPENDENCIES: Record<string, string[]> = {draft: ['gather'], check: ['draft']}
const NOT_PRESELECTED = ['summary']

export const helpTexts: Record<ServiceLocale, HelpTexts> = {
  ru: {
    questionsReady: 'Нужно уточнение, чтобы помочь с задачей',
    planReady: 'Рекомендации по задаче готовы',
    failed: 'Помочь с задачей не получилось',
    isRunning: 'Помощь по этой задаче уже готовится',
    message: 'В задаче мало подробностей. Ответьте на вопросы, и план будет точнее.',
    questions: [
      {
        id: 'time',
        text: 'Сколько времени у вас есть?',
        type: 'single_select',
        required: true,
        options: [
          {id: 'hour', label: 'Около часа'},
          {id: 'day', label: 'День'},
          {id: 'week', label: 'Неделя или больше'},
        ],
      },
      {
        id: 'known',
        text: 'Что уже есть?',
        type: 'multi_select',
        allowSkip: true,
        options: [
          {id: 'notes', label: 'Заметки'},
          {id: 'example', label: 'Похожий пример'},
          {id: 'people', label: 'Те, кто поможет'},
        ],
      },
      {
        id: 'wishes',
        text: 'Что ещё важно учесть?',
        type: 'textarea',
        allowSkip: true,
        placeholder: 'Бюджет, пожелания, ограничения',
        options: [],
      },
    ],
    explain: (title, answers) =>
      [
        `Это образец плана для задачи «${title}»: локальный сервис не обращается к ИИ.`,
        ...(answers.length > 0 ? [`Учтено: ${answers.join('; ')}.`] : []),
      ].join(' '),
    approach: 'Соберите, что уже известно, сделайте первый вариант и только потом улучшайте его.',
    steps: [
      {id: 'gather', title: 'Собрать известное', description: 'Заметки, письма, старые варианты.'},
      {id: 'draft', title: 'Сделать первый вариант'},
      {id: 'check', title: 'Проверить и поправить'},
    ],
    subtasks: [
      {id: 'gather', title: 'Собрать всё, что уже известно', description: 'Хватит одного списка.'},
      {id: 'draft', title: 'Сделать первый вариант', description: 'Пусть он будет неидеальным.'},
      {id: 'check', title: 'Показать его и собрать замечания'},
      {id: 'summary', title: 'Записать, что получилось'},
    ],
    criteria: ['Результат можно показать другим', 'Понятно, что делать дальше'],
    warnings: ['Оставьте время на проверку: обычно её откладывают на конец.'],
    sources: [{title: 'Описание задачи'}, {title: 'Пример источника', url: 'https://example.com/'}],
  },
  en: {
    questionsReady: 'Task help has a question',
    planReady: 'Help with your task is ready',
    failed: 'Could not help with your task',
    isRunning: 'Help with this task is already being prepared',
    message: 'This task is short on details. Answer the questions, and the plan will fit better.',
    questions: [
      {
        id: 'time',
        text: 'How much time do you have?',
        type: 'single_select',
        required: true,
        options: [
          {id: 'hour', label: 'About an hour'},
          {id: 'day', label: 'A day'},
          {id: 'week', label: 'A week or more'},
        ],
      },
      {
        id: 'known',
        text: 'What do you have already?',
        type: 'multi_select',
        allowSkip: true,
        options: [
          {id: 'notes', label: 'Notes'},
          {id: 'example', label: 'A similar example'},
          {id: 'people', label: 'People who can help'},
        ],
      },
      {
        id: 'wishes',
        text: 'What else matters?',
        type: 'textarea',
        allowSkip: true,
        placeholder: 'Budget, preferences, limits',
        options: [],
      },
    ],
    explain: (title, answers) =>
      [
        `This is a sample plan for the task “${title}”: the local service has no AI behind it.`,
        ...(answers.length > 0 ? [`Taken into account: ${answers.join('; ')}.`] : []),
      ].join(' '),
    approach: 'Gather what is known, make a first version, and only then improve it.',
    steps: [
      {id: 'gather', title: 'Gather what is known', description: 'Notes, emails, older versions.'},
      {id: 'draft', title: 'Make a first version'},
      {id: 'check', title: 'Check and correct it'},
    ],
    subtasks: [
      {id: 'gather', title: 'Gather all that is known', description: 'A single list is enough.'},
      {id: 'draft', title: 'Make a first version', description: 'It need not be perfect.'},
      {id: 'check', title: 'Show it to somebody and ask for feedback'},
      {id: 'summary', title: 'Write down the outcome'},
    ],
    criteria: ['The result can be shown to others', 'It is clear what comes next'],
    warnings: ['Leave time for the check: it is usually put off to the end.'],
    sources: [
      {title: 'The task’s description'},
      {title: 'A sample source', url: 'https://example.com/'},
    ],
  },
  es: {
    questionsReady: 'Hace falta una aclaración para ayudarte con la tarea',
    planReady: 'La ayuda con tu tarea está lista',
    failed: 'No se pudo preparar la ayuda con tu tarea',
    isRunning: 'Ya se está preparando la ayuda con esta tarea',
    message: 'La tarea tiene pocos detalles. Responde las preguntas y el plan será más preciso.',
    questions: [
      {
        id: 'time',
        text: '¿Cuánto tiempo tienes?',
        type: 'single_select',
        required: true,
        options: [
          {id: 'hour', label: 'Cerca de una hora'},
          {id: 'day', label: 'Un día'},
          {id: 'week', label: 'Una semana o más'},
        ],
      },
      {
        id: 'known',
        text: '¿Qué tienes ya?',
        type: 'multi_select',
        allowSkip: true,
        options: [
          {id: 'notes', label: 'Notas'},
          {id: 'example', label: 'Un ejemplo parecido'},
          {id: 'people', label: 'Personas que pueden ayudar'},
        ],
      },
      {
        id: 'wishes',
        text: '¿Qué más hay que tener en cuenta?',
        type: 'textarea',
        allowSkip: true,
        placeholder: 'Presupuesto, preferencias, límites',
        options: [],
      },
    ],
    explain: (title, answers) =>
      [
        `Este es un plan de muestra para la tarea «${title}»: el servicio local no usa IA.`,
        ...(answers.length > 0 ? [`Se ha tenido en cuenta: ${answers.join('; ')}.`] : []),
      ].join(' '),
    approach: 'Reúne lo que ya sabes, haz una primera versión y mejórala solo después.',
    steps: [
      {
        id: 'gather',
        title: 'Reunir lo conocido',
        description: 'Notas, correos, versiones antiguas.',
      },
      {id: 'draft', title: 'Hacer una primera versión'},
      {id: 'check', title: 'Revisarla y corregirla'},
    ],
    subtasks: [
      {id: 'gather', title: 'Reunir todo lo que ya se sabe', description: 'Basta con una lista.'},
      {id: 'draft', title: 'Hacer una primera versión', description: 'No tiene que ser perfecta.'},
      {id: 'check', title: 'Mostrarla y recoger comentarios'},
      {id: 'summary', title: 'Anotar el resultado'},
    ],
    criteria: ['El resultado se puede mostrar a otros', 'Está claro qué viene después'],
    warnings: ['Reserva tiempo para la revisión: suele dejarse para el final.'],
    sources: [
      {title: 'Descripción de la tarea'},
      {title: 'Una fuente de muestra', url: 'https://example.com/'},
    ],
  },
}

/** Returns the result of a finished run. */
export function createSamplePlan(
  locale: ServiceLocale,
  title: string,
  answers: readonly string[],
): Fields {
  const {explain, approach, steps, subtasks, criteria, warnings, sources} = helpTexts[locale]
  const withDependencies = <Item extends {id: string}>(items: readonly Item[]) =>
    items.map(item => ({...item, dependsOn: DEPENDENCIES[item.id] ?? []}))
  return {
    explanation: explain(title, answers),
    approach,
    plan: withDependencies(steps),
    proposedSubtasks: withDependencies(subtasks).map((subtask, order) => ({
      ...subtask,
      order,
      selectedByDefault: !NOT_PRESELECTED.includes(subtask.id),
    })),
    criteria,
    warnings,
    sources,
  }
}
