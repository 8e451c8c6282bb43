/** Questions and results of agents. There is no AI, so they are samples. */
import type {ServiceLocale, ServiceContext} from '../types'

const texts = {
  ru: {
    ask: 'В задаче мало подробностей. Ответьте на пару вопросов, и агент продолжит.',
    goal: 'Какой результат вам нужен?',
    options: ['Короткий вывод', 'Подробный разбор', 'Список шагов'],
    details: 'Что ещё важно учесть?',
    placeholder: 'Сроки, бюджет, пожелания',
    noteTitle: (title: string) => `Результат: ${title}`,
    done: (agent: string, title: string) => `${agent} закончил работу над задачей «${title}».`,
    given: 'Что учтено',
    sample:
      'Локальный сервис не обращается к ИИ, поэтому здесь образец заметки, а не настоящий ответ.',
  },
  en: {
    ask: 'This task is short on details. Answer a few questions, and the agent will carry on.',
    goal: 'What result do you need?',
    options: ['A short conclusion', 'A detailed review', 'A list of steps'],
    details: 'What else matters?',
    placeholder: 'Dates, budget, preferences',
    noteTitle: (title: string) => `Result: ${title}`,
    done: (agent: string, title: string) => `${agent} has finished the task “${title}”.`,
    given: 'Taken into account',
    sample: 'The local service has no AI behind it, so this is a sample note, not a real answer.',
  },
  es: {
    ask: 'La tarea tiene pocos detalles. Responde unas preguntas y el agente continuará.',
    goal: '¿Qué resultado necesitas?',
    options: ['Una conclusión breve', 'Un análisis detallado', 'Una lista de pasos'],
    details: '¿Qué más hay que tener en cuenta?',
    placeholder: 'Plazos, presupuesto, preferencias',
    noteTitle: (title: string) => `Resultado: ${title}`,
    done: (agent: string, title: string) => `${agent} ha terminado la tarea «${title}».`,
    given: 'Se ha tenido en cuenta',
    sample:
      'El servicio local no usa IA, así que esto es una nota de muestra y no una respuesta real.',
  },
} satisfies Record<ServiceLocale, unknown>

/** The titles of notifications, by run status. */
export const runNotificationTitles: Record<ServiceLocale, Partial<Record<string, string>>> = {
  ru: {
    NEEDS_INPUT: 'Агенту нужно уточнение',
    COMPLETED: 'Агент закончил работу',
    FAILED: 'Агент не смог закончить работу',
  },
  en: {
    NEEDS_INPUT: 'The agent has a question',
    COMPLETED: 'The agent has finished',
    FAILED: 'The agent could not finish',
  },
  es: {
    NEEDS_INPUT: 'El agente tiene una duda',
    COMPLETED: 'El agente ha terminado',
    FAILED: 'El agente no ha podido terminar',
  },
}

const GOAL_IDS = ['short', 'detailed', 'steps']

export function createQuestions(context: ServiceContext) {
  const {ask, goal, options, details, placeholder} = texts[context.locale]
  return {
    id: context.newId(),
    type: 'questions',
    message: ask,
    freeResponsePlaceholder: null,
    questions: [
      {
        id: 'goal',
        text: goal,
        type: 'single_select',
        required: true,
        options: options.map((label, index) => ({id: GOAL_IDS[index], label})),
      },
      {
        id: 'details',
        text: details,
        type: 'textarea',
        required: false,
        allowSkip: true,
        placeholder,
        options: [],
      },
    ],
  }
}

const paragraph = (text: string) => ({type: 'paragraph', content: [{type: 'text', text}]})

interface SampleWork {
  title: string
  agentName: string
  answers: readonly string[]
}

/** Returns the fields of the note that contains an agent's result. */
export function createSampleResult(locale: ServiceLocale, {title, agentName, answers}: SampleWork) {
  const copy = texts[locale]
  const done = copy.done(agentName, title)
  const given = [
    {type: 'heading', attrs: {level: 2}, content: [{type: 'text', text: copy.given}]},
    {
      type: 'bulletList',
      content: answers.map(answer => ({type: 'listItem', content: [paragraph(answer)]})),
    },
  ]
  return {
    title: copy.noteTitle(title),
    summary: null,
    text: [copy.sample, done, ...answers].join('\n'),
    content: {
      type: 'doc',
      content: [paragraph(copy.sample), paragraph(done), ...(answers.length > 0 ? given : [])],
    },
    pinned: false,
    kind: 'agent',
  }
}
