import type {TaskRunInputRequest} from '@/data/model/aiTypes'
import type {ReportSpeech} from '@/voice/useReportSpeech'
import type {TaskRunInputDraft} from './hitlAnswers'

/** Texts of the answer fields. Agent runs and task help use different ones. */
export interface AnswerTexts {
  skipQuestion: string
  restoreQuestion: string
  questionSkipped: string
  /** Used if a question has no placeholder. */
  answerPlaceholder: string
  /** Placeholder of the text field below the options. */
  customOptionPlaceholder: string
  /** Added to the question in the field's accessibility label. */
  questionComment?: string
  selectedOption?: (label: string) => string
  unavailableOption: (label: string) => string
  generalAnswer: string
  generalAnswerHint: string
  generalAnswerPlaceholder: string
  voiceAnswer: string
}

export interface AnswerFieldsProps {
  request: TaskRunInputRequest
  draft: TaskRunInputDraft
  /** Takes an update function, because dictated text can arrive after the draft has changed. */
  onChange: (change: (draft: TaskRunInputDraft) => TaskRunInputDraft) => void
  reportSpeech: ReportSpeech
  disabled: boolean
  texts: AnswerTexts
  /** Prefix of each control's test ID. */
  testID?: string
}
