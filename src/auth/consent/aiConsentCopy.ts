/*
 * Holds the texts that ask for the account's AI consent in Russian, English and Spanish, and picks
 * a table by language. `aiConsentCopyFor` resolves the language to a locale and returns that
 * locale's table; the tables are built once, when the module loads, and shared by all callers. The
 * entries are fixed texts except `contextBody`, a function that completes a sentence with a
 * description of the data to be sent. Features describe that data with a Russian phrase, which
 * serves as the lookup key in each table, even the Russian one.
 */
import type {CopyShape} from '@/i18n/localizedCopy'
import {resolveAppLocale} from '@/i18n/locale'
import {CONSENT_SAVE_FAILED} from './consentSaveFailed'

/**
 * `contextBodyOf` binds these phrases and returns the function that completes the sentence. In
 * English, 'записи голоса' turns {data} into 'voice recordings, audio, and resulting transcripts',
 * while 'a plan' has no entry and goes in as it is. Only the first {data} is replaced, so
 * `withData` must contain it exactly once. The replacement is passed as a function because
 * `replace` would interpret `$` sequences in a string, and a label can be any text.
 */
interface DataPhrases {
  /** {data} is replaced by what the feature sends. */
  withData: string
  /**
   * Used when the label is missing or empty. Nothing is inserted, so it must read as a complete
   * text by itself.
   */
  general: string
  /** Translations of the data labels that features pass. */
  labels: Record<string, string>
}

/** Labels without a translation are inserted unchanged. */
const contextBodyOf =
  ({withData, general, labels}: DataPhrases) =>
  (dataLabel?: string): string =>
    dataLabel ? withData.replace('{data}', () => labels[dataLabel] ?? dataLabel) : general

/**
 * The type of the other tables is derived from this one, so a new text starts here. The label keys
 * are in the genitive, but the sentence needs the accusative after «передать», which is why the
 * Russian table maps them too. A key must equal the feature's label exactly, as the first one
 * equals the label in `TEXT_CONSENT_REQUEST`. Both sentences of `contextBody` quote the button
 * text in `enable`, so change them together.
 */
const ru = {
  title: 'Как Tandeo использует AI',
  onboardingBody:
    'Smart Capture, AI-чат, расшифровка речи и другие функции Tandeo используют OpenAI — сторонний AI-сервис.',
  disclosureTitle: 'Как AI обрабатывает данные',
  disclosure:
    'Если вы включите AI, Tandeo сможет передавать в OpenAI текст, аудио и рабочий контекст, нужные для выбранной вами функции.',
  disclosureDetails: [
    'AI для текста: текст, который вы вводите или выделяете, и относящийся к нему контекст задач, заметок, проектов или календаря.',
    'Smart Capture: записанное аудио, а также текущие дата, время и часовой пояс; во время записи — ещё и несохранённые черновики задач, событий и заметок, а также названия или ID проектов, нужные, чтобы продолжить запись.',
    'Другая голосовая диктовка: аудио, а также текущие дата, время и часовой пояс, без которых не понять запрос; сохранённые задачи, заметки, проекты и календарь не передаются.',
    'Запись звонков: исходное аудио и, если они указаны, название записи, её язык и ID проекта передаются в Tandeo и могут обрабатываться в OpenAI, чтобы получить транскрипт или краткое содержание.',
  ],
  disclosureFootnote:
    'Данные используются только для работы AI-функции, которую вы выбрали. Tandeo не продаёт их и не передаёт другим третьим лицам, и на них не обучают модели.',
  disclosureHelp: 'Какие данные передаются в OpenAI?',
  privacyLinkLabel: 'Политика конфиденциальности Tandeo',
  basicFeatures:
    'Tandeo отлично работает и без AI: задачи, заметки и календарь остаются полностью доступны.',
  enable: 'Включить AI',
  without: 'Без AI',
  cancel: 'Отмена',
  contextTitle: 'Включить AI для этой функции?',
  contextBody: contextBodyOf({
    withData:
      'Эта функция может передать в OpenAI {data} для работы функции. Данные не будут отправлены, пока вы не выберете «Включить AI».',
    general:
      'Эта функция может передать в OpenAI выбранные вами данные для работы функции. Данные не будут отправлены, пока вы не выберете «Включить AI».',
    labels: {
      'выбранного текста и контекста':
        'введённый или выбранный текст и относящийся к нему контекст задач, заметок или событий календаря',
      'записи голоса': 'голосовую запись, аудио и полученный транскрипт',
      'задачи и ответов на уточнения': 'задачу и ваши ответы на уточнения',
    },
  }),
  saveFailed: CONSENT_SAVE_FAILED.ru,
}

/**
 * Makes the compiler check the English and Spanish tables against the Russian one. The lengths of
 * the lists are compared in consentCopy.test.ts.
 */
export type AiConsentCopy = CopyShape<typeof ru>

/**
 * The label keys stay Russian because they are looked up, not shown. The compiler accepts any
 * string as a key, so a mistyped one gives no error: the lookup fails and the Russian phrase
 * appears in the middle of the English sentence.
 */
const en: AiConsentCopy = {
  title: 'How Tandeo uses AI',
  onboardingBody:
    'Smart Capture, AI chat, transcription, and other Tandeo features use OpenAI, a third-party AI provider.',
  disclosureTitle: 'How AI data is processed',
  disclosure:
    'If you enable AI, Tandeo may send the text, audio, and relevant work context needed for the feature you choose to OpenAI.',
  disclosureDetails: [
    'Text AI: the text you enter or select, plus relevant task, note, project, or calendar context.',
    'Smart Capture: the recorded audio plus the current date, time, and time zone; while you capture, also unsaved task, event, or note drafts and the project names or IDs needed to continue.',
    'Other voice dictation: the audio plus the current date, time, and time zone needed to interpret your request; no saved task, note, project, or calendar context.',
    'Call recording: the raw audio and, when present, the recording’s title, language, and project ID are sent to Tandeo and may be processed with OpenAI to transcribe or summarize the recording.',
  ],
  disclosureFootnote:
    'The data is used only to provide the AI feature you choose. Tandeo does not sell it or share it with other third parties, and it is not used to train models.',
  disclosureHelp: 'What data is sent to OpenAI?',
  privacyLinkLabel: 'Tandeo Privacy Policy',
  basicFeatures:
    'Tandeo also works great without AI: tasks, notes, and the calendar remain fully functional.',
  enable: 'Enable AI',
  without: 'Without AI',
  cancel: 'Cancel',
  contextTitle: 'Enable AI for this feature?',
  contextBody: contextBodyOf({
    withData:
      'This feature may send {data} to OpenAI to provide the feature. No data is sent unless you choose “Enable AI.”',
    general:
      'This feature may send the data you choose to OpenAI to provide the feature. No data is sent unless you choose “Enable AI.”',
    labels: {
      'выбранного текста и контекста':
        'text you enter or select, and relevant task, note, or calendar-event context',
      'записи голоса': 'voice recordings, audio, and resulting transcripts',
      'задачи и ответов на уточнения': 'the task and your answers to its questions',
    },
  }),
  saveFailed: CONSENT_SAVE_FAILED.en,
}

/**
 * {data} stands in mid-sentence after «puede enviar», so the labels start in lower case and have
 * no full stop. As in the other languages, the quoted «Activar la IA» must stay equal to `enable`.
 */
const es: AiConsentCopy = {
  title: 'Cómo usa Tandeo la IA',
  onboardingBody:
    'Smart Capture, el chat con IA, la transcripción y otras funciones de Tandeo usan OpenAI, un proveedor de IA externo.',
  disclosureTitle: 'Cómo se procesan los datos con IA',
  disclosure:
    'Si activas la IA, Tandeo puede enviar a OpenAI el texto, el audio y el contexto de trabajo que necesite la función que elijas.',
  disclosureDetails: [
    'IA para textos: el texto que escribes o seleccionas y el contexto relacionado de tareas, notas, proyectos o calendario.',
    'Smart Capture: el audio grabado y la fecha, la hora y la zona horaria actuales; durante la captura, también los borradores sin guardar de tareas, eventos o notas y los nombres o ID de los proyectos necesarios para continuarla.',
    'Otros dictados por voz: el audio y la fecha, la hora y la zona horaria actuales, necesarias para interpretar lo que pides; no se envía el contexto guardado de tareas, notas, proyectos ni calendario.',
    'Grabación de llamadas: el audio original y, si los hay, el título de la grabación, su idioma y el ID del proyecto se envían a Tandeo y pueden procesarse con OpenAI para transcribir o resumir la grabación.',
  ],
  disclosureFootnote:
    'Los datos se usan solo para ofrecerte la función de IA que elijas. Tandeo no los vende ni los comparte con otros terceros, y no se usan para entrenar modelos.',
  disclosureHelp: '¿Qué datos se envían a OpenAI?',
  privacyLinkLabel: 'Política de privacidad de Tandeo',
  basicFeatures:
    'Tandeo también funciona de maravilla sin IA: las tareas, las notas y el calendario siguen totalmente disponibles.',
  enable: 'Activar la IA',
  without: 'Sin IA',
  cancel: 'Cancelar',
  contextTitle: '¿Activar la IA para esta función?',
  contextBody: contextBodyOf({
    withData:
      'Esta función puede enviar {data} a OpenAI para poder funcionar. No se envía ningún dato hasta que elijas «Activar la IA».',
    general:
      'Esta función puede enviar a OpenAI los datos que elijas para poder funcionar. No se envía ningún dato hasta que elijas «Activar la IA».',
    labels: {
      'выбранного текста и контекста':
        'el texto que escribes o seleccionas y el contexto relacionado de tareas, notas o eventos del calendario',
      'записи голоса': 'grabaciones de voz, audio y las transcripciones resultantes',
      'задачи и ответов на уточнения': 'la tarea y tus respuestas a las preguntas',
    },
  }),
  saveFailed: CONSENT_SAVE_FAILED.es,
}

/**
 * The keys are the locales that `resolveAppLocale` returns, so a new app locale needs a table
 * here. For example, 'en-US' selects `en` and 'es-ES' selects `es`, while 'de' and undefined get
 * `ru`.
 */
const tables = {ru, en, es}

/** Texts of the prompt for the account's AI consent. */
export const aiConsentCopyFor = (language: string | undefined): AiConsentCopy =>
  tables[resolveAppLocale([language])]
