import type {TaskRunInputRequest} from '@/data/model/aiTypes'
import type {ReportSpeech} from '@/voice/useReportSpeech'
import type {TaskRunInputDraft} from './hitlAnswers'

/** What the fields say; the run of an agent and the help with a task each have their own words. */
export interface AnswerTexts {
  skipQuestion: string
  restoreQuestion: string
  questionSkipped: string
  /** Stands in for a question's own placeholder. */
  answerPlaceholder: string
  /** Under options. */
  customOptionPlaceholder: string
  /** Told after the question by a screen reader. */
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
  /** Dictated words may arrive at any time, so a change works on the draft as it is by then. */
  onChange: (change: (draft: TaskRunInputDraft) => TaskRunInputDraft) => void
  reportSpeech: ReportSpeech
  disabled: boolean
  texts: AnswerTexts
  /** Begins the name of each control for tests. */
  testID?: string
}
