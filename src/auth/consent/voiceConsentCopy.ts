/*
 * Holds the texts that ask for voice consent in Russian, English and Spanish. Each table has a
 * part common to all voice prompts and one part for each voice mode, because live dictation and
 * call recording send different data by different routes. `aiVoiceConsentCopyFor` picks the table
 * by language, then merges the common part with that of the mode into one flat object, so its
 * caller reads all texts the same way in both modes.
 */
import type {CopyShape} from '@/i18n/localizedCopy'
import {resolveAppLocale} from '@/i18n/locale'
import type {AiConsentRequest} from './context'

/**
 * These texts state what the user agrees to, so they must match what the features really send. A
 * stored consent counts only while its version equals `AI_VOICE_CONSENT_VERSION`; editing the
 * texts without changing that constant asks nobody again. `intro`, `sentItems` and `recipient`
 * differ by mode: live audio goes from the device straight to OpenAI, a call recording is first
 * uploaded to the app's own server. `alsoEnablesAi` is needed because allowing a voice prompt also
 * saves the account's AI consent when it is missing. It speaks of an earlier refusal, so it
 * doesn't fit an account that has not decided yet.
 */
const ru = {
  common: {
    sentTitle: 'Что передаётся',
    recipientTitle: 'Кто получает данные',
    alsoEnablesAi:
      'Раньше вы решили пользоваться Tandeo без AI. Это разрешение снова включит AI-функции для вашего аккаунта; выключить их можно в разделе Настройки → «Данные и AI».',
    alsoEnablesAiTitle: 'Что ещё включит это разрешение',
    alsoEnablesAiItems: [
      'AI-функции для текста: текст, который вы вводите или выделяете, и относящийся к нему контекст задач, заметок, календаря и проектов — для AI-чата, AI в заметках и похожих функций.',
      'Запись звонков: аудио записи, её название, язык и ID проекта — если вы начнёте записывать встречу.',
    ],
    declinedToast:
      'Ничего не отправлено. Разрешить можно в любой момент — просто снова нажмите на микрофон.',
    privacyLink: 'Политика конфиденциальности Tandeo',
    openAiLink: 'Как OpenAI обращается с данными',
    allow: 'Разрешить и начать запись',
    cancel: 'Не сейчас',
  },
  realtime: {
    title: 'Передать ваш голос в OpenAI?',
    intro:
      'Tandeo передаёт звук с микрофона напрямую в OpenAI — внешний AI-сервис, который превращает вашу речь в задачи, события и заметки. Запись не начнётся, пока вы её не разрешите.',
    sentItems: [
      'Звук с микрофона: всё, что попадёт в эту запись, и её транскрипт.',
      'Текущие дата, время и часовой пояс, чтобы «завтра в 10» попало на нужный день и час.',
      'Названия и ID ваших проектов, имена их участников и названия ваших AI-агентов, чтобы проект или исполнителя можно было назвать голосом: «добавь в проект Ремонт», «поручи Анне».',
      'Черновики задач, событий и заметок, созданные во время этой записи, чтобы вы могли дополнить их голосом.',
    ],
    recipient:
      'OpenAI, L.L.C. (США) — внешний AI-сервис. При голосовом вводе звук идёт с вашего устройства напрямую в OpenAI, минуя серверы Tandeo.',
    footnote:
      'Данные используются только для того, чтобы выполнить ваш запрос. Tandeo не продаёт их и не передаёт другим третьим лицам, и на них не обучают модели. Сохранённые задачи, заметки и календарь при голосовом вводе в OpenAI не передаются. Чтобы отозвать разрешение, выключите AI-функции в разделе Настройки → «Данные и AI».',
  },
  callRecording: {
    title: 'Передать запись этого звонка в OpenAI?',
    intro:
      'Чтобы сделать транскрипт и summary встречи, Tandeo загружает запись на свой сервер и обрабатывает её с помощью OpenAI — внешнего AI-сервиса. Запись не начнётся, пока вы её не разрешите.',
    sentItems: [
      'Полное аудио звонка и его транскрипт.',
      'Название записи, её язык и ID проекта, если они указаны.',
      'Текущие дата, время и часовой пояс.',
    ],
    recipient:
      'Наш сервер и OpenAI, L.L.C. (США) — внешний AI-сервис, который делает транскрипт и summary.',
    footnote:
      'Данные используются только для транскрипта и summary этой записи. Tandeo не продаёт их и не передаёт другим третьим лицам, и на них не обучают модели. Пожалуйста, предупредите остальных участников, что идёт запись. Чтобы отозвать разрешение, выключите AI-функции в разделе Настройки → «Данные и AI».',
  },
}

/**
 * Derived from the Russian table, which therefore defines the keys of all languages. `realtime`
 * and `callRecording` must keep the same keys, because either of them can complete the result.
 */
type Tables = CopyShape<typeof ru>

/**
 * Three texts name the settings section “Data and AI”: `alsoEnablesAi` and the footnotes of both
 * modes. If the section is renamed, change all three in each language, nine places in total. The
 * footnotes can promise that turning AI off there withdraws the voice permission because
 * `readConsent` reports voice consent only together with AI consent, and `revokeAiConsent` also
 * removes the record on the device.
 */
const en: Tables = {
  common: {
    sentTitle: 'What is sent',
    recipientTitle: 'Who receives it',
    alsoEnablesAi:
      'You chose earlier to use Tandeo without AI. Allowing this also turns AI features back on for your account; you can turn them off again in Settings → “Data and AI”.',
    alsoEnablesAiTitle: 'What else this permission turns on',
    alsoEnablesAiItems: [
      'Text AI features: the text you enter or select, plus related task, note, calendar, and project context, used by AI chat, note AI, and similar features.',
      'Call recording: the recording’s audio, title, language, and project ID, if you start recording a meeting.',
    ],
    declinedToast: 'Nothing was sent. You can allow it any time — just tap the microphone again.',
    privacyLink: 'Tandeo Privacy Policy',
    openAiLink: 'How OpenAI handles data',
    allow: 'Allow and start recording',
    cancel: 'Not now',
  },
  realtime: {
    title: 'Send your voice to OpenAI?',
    intro:
      'Tandeo sends microphone audio straight to OpenAI, an outside AI provider, which turns your speech into tasks, events, and notes. Recording does not start until you allow it.',
    sentItems: [
      'The microphone audio: everything you record in this take, and its transcript.',
      'The current date, time, and time zone, so that “tomorrow at 10” lands on the right day and hour.',
      'The names and IDs of your projects, the display names of their members, and the names of your AI agents, so that you can name a project or an assignee by voice: “put it in the Renovation project”, “assign it to Anna”.',
      'The task, event, and note drafts created during this capture, so that you can add to them by voice.',
    ],
    recipient:
      'OpenAI, L.L.C. (USA), an outside AI provider. For voice input the audio goes from your device straight to OpenAI, bypassing Tandeo’s servers.',
    footnote:
      'The data is used only to carry out your request. Tandeo does not sell it or share it with other third parties, and it is not used to train models. Your saved tasks, notes, and calendar are not sent to OpenAI for voice input. To withdraw this permission, turn AI features off in Settings → “Data and AI”.',
  },
  callRecording: {
    title: 'Send this call recording to OpenAI?',
    intro:
      'To transcribe and summarize the meeting, Tandeo uploads the recording to its own server and processes it with OpenAI, an outside AI provider. Recording does not start until you allow it.',
    sentItems: [
      'The full call audio and the transcript produced from it.',
      'The recording’s title, its language, and the project ID, when they exist.',
      'The current date, time, and time zone.',
    ],
    recipient:
      'Our server and OpenAI, L.L.C. (USA), the outside AI provider that performs the transcription and summary.',
    footnote:
      'The data is used only to transcribe and summarize the recording. Tandeo does not sell it or share it with other third parties, and it is not used to train models. Please let the other participants know that they are being recorded. To withdraw this permission, turn AI features off in Settings → “Data and AI”.',
  },
}

/**
 * Keep the lists as long as in the other languages: four sent items for `realtime`, three for
 * `callRecording`, and two in `alsoEnablesAiItems`. The test compares these numbers, but not the
 * order or the meaning, so a bullet that is moved or changed in one language has to be carried
 * over to the others by hand. The spoken examples inside the quotes are adapted to the language
 * rather than kept in Russian.
 */
const es: Tables = {
  common: {
    sentTitle: 'Qué se envía',
    recipientTitle: 'Quién lo recibe',
    alsoEnablesAi:
      'Antes elegiste usar Tandeo sin IA. Este permiso también vuelve a activar las funciones de IA en tu cuenta; puedes desactivarlas de nuevo en Ajustes → «Datos e IA».',
    alsoEnablesAiTitle: 'Qué más activa este permiso',
    alsoEnablesAiItems: [
      'Funciones de IA para textos: el texto que escribes o seleccionas y el contexto relacionado de tareas, notas, calendario y proyectos, para el chat con IA, la IA de las notas y funciones similares.',
      'Grabación de llamadas: el audio de la grabación, su título, su idioma y el ID del proyecto, si empiezas a grabar una reunión.',
    ],
    declinedToast:
      'No se ha enviado nada. Puedes permitirlo cuando quieras: solo tienes que volver a tocar el micrófono.',
    privacyLink: 'Política de privacidad de Tandeo',
    openAiLink: 'Cómo trata OpenAI los datos',
    allow: 'Permitir y empezar a grabar',
    cancel: 'Ahora no',
  },
  realtime: {
    title: '¿Enviar tu voz a OpenAI?',
    intro:
      'Tandeo envía el audio del micrófono directamente a OpenAI, un proveedor de IA externo que convierte lo que dices en tareas, eventos y notas. La grabación no empieza hasta que lo permitas.',
    sentItems: [
      'El audio del micrófono: todo lo que grabes en esta toma y su transcripción.',
      'La fecha, la hora y la zona horaria actuales, para que «mañana a las 10» caiga en el día y la hora correctos.',
      'Los nombres y los ID de tus proyectos, los nombres de sus miembros y los de tus agentes de IA, para que puedas nombrar por voz un proyecto o a un responsable: «ponlo en el proyecto Reforma», «asígnaselo a Ana».',
      'Los borradores de tareas, eventos y notas creados durante esta captura, para que puedas ampliarlos por voz.',
    ],
    recipient:
      'OpenAI, L.L.C. (EE. UU.), un proveedor de IA externo. Con la entrada por voz, el audio va de tu dispositivo directamente a OpenAI, sin pasar por los servidores de Tandeo.',
    footnote:
      'Los datos se usan solo para hacer lo que pides. Tandeo no los vende ni los comparte con otros terceros, y no se usan para entrenar modelos. Tus tareas, notas y calendario guardados no se envían a OpenAI con la entrada por voz. Para retirar el permiso, desactiva las funciones de IA en Ajustes → «Datos e IA».',
  },
  callRecording: {
    title: '¿Enviar la grabación de esta llamada a OpenAI?',
    intro:
      'Para transcribir y resumir la reunión, Tandeo sube la grabación a su propio servidor y la procesa con OpenAI, un proveedor de IA externo. La grabación no empieza hasta que lo permitas.',
    sentItems: [
      'El audio completo de la llamada y la transcripción que se obtiene de él.',
      'El título de la grabación, su idioma y el ID del proyecto, si los hay.',
      'La fecha, la hora y la zona horaria actuales.',
    ],
    recipient:
      'Nuestro servidor y OpenAI, L.L.C. (EE. UU.), el proveedor de IA externo que hace la transcripción y el resumen.',
    footnote:
      'Los datos se usan solo para transcribir y resumir la grabación. Tandeo no los vende ni los comparte con otros terceros, y no se usan para entrenar modelos. Avisa a los demás participantes de que se les está grabando. Para retirar el permiso, desactiva las funciones de IA en Ajustes → «Datos e IA».',
  },
}

/**
 * Indexed with the result of `resolveAppLocale`, so each app locale needs an entry under its own
 * name.
 */
const tables = {ru, en, es}

/**
 * The flat result of the merge. `Tables['realtime']` stands for both modes, as their keys are the
 * same; a text added to `realtime` alone would leave the result for call recordings without it.
 */
export type VoiceConsentCopy = Tables['common'] & Tables['realtime']

/** Texts of the prompt for voice consent. */
export function aiVoiceConsentCopyFor(
  language: string | undefined,
  voiceMode: AiConsentRequest['voiceMode'] = 'realtime',
): VoiceConsentCopy {
  // The mode is optional: undefined selects the realtime texts, the same default that
  // `requestVoiceConsent` puts into its request.
  const {common, realtime, callRecording} = tables[resolveAppLocale([language])]
  // The part for the mode is spread last, so it would win if it shared a key with `common`. At
  // present no key occurs in both, and a new one should keep it that way, or the common text would
  // silently disappear. For 'en' and 'callRecording', the result has the title 'Send this call
  // recording to OpenAI?' from the mode and the button 'Allow and start recording' from the common
  // part. The merge creates a new object on each call, but the lists in it are those of the table,
  // so callers must not modify them.
  return {...common, ...(voiceMode === 'callRecording' ? callRecording : realtime)}
}
