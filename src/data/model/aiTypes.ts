/** Types of AI agent runs, analyses, chats and project assessments. */

// Runs

export interface TaskRunInputOption {
  id: string | null
  label: string
  value?: string | null
}

export interface TaskRunInputQuestion {
  id: string
  text: string
  type: string | null
  required: boolean
  placeholder: string | null
  allowSkip: boolean
  multiple: boolean | null
  allowMultiple: boolean | null
  selectionMode: string | null
  selectionType: string | null
  options: TaskRunInputOption[]
}

/** A question to which the run needs the user's answer. */
export interface TaskRunInputRequest {
  id: string
  type: string | null
  message: string | null
  text: string | null
  prompt: string | null
  title: string | null
  freeResponsePlaceholder: string | null
  questions: TaskRunInputQuestion[]
}

export interface TaskRunAnswer {
  questionId: string
  selectedOptionId: string | null
  text: string | null
}

export interface TaskRunInputPayload {
  inputRequestId: string
  answers: TaskRunAnswer[]
  freeResponse: string | null
  skippedQuestionIds: string[]
  expectedRevision?: number
}

/** An agent's work on one task. The state with the highest `sequence` is the newest. */
export interface TaskRun {
  id: string
  taskId: string
  agentId: string
  /** The service's status of the run in upper case, or "UNKNOWN" when the response has none. */
  status: string
  sequence: number
  publicMessage: string | null
  cancelRequested: boolean
  cancelReason: string | null
  requiresInput?: boolean
  inputRequestId: string | null
  inputRequest: TaskRunInputRequest | null
  noteId: string | null
  resultEntityId: string | null
  resultEntityType: string | null
  resultUrl: string | null
  task?: unknown
  publicContract?: unknown
  result?: unknown
  lastActiveStatus?: string | null
  acknowledgedInputRequestId?: string | null
  /** When the user's answer was accepted, as a timestamp of the device's clock in milliseconds. */
  inputAcknowledgedAt?: number | null
}

// Analyses, chats and project assessments

export type AiOperation = 'overview' | 'report' | 'plan' | 'risks'
export type AiAnalysisContext = {type: 'today'} | {type: 'workspace'; workspaceId: string}

/** A card of an analysis. The service defines its other fields. */
export interface AiAnalysisCard {
  id: string
  [field: string]: unknown
}

export interface AiAnalysisResult {
  summary?: string
  cards?: AiAnalysisCard[]
  [field: string]: unknown
}

export interface AiAnalysisRun {
  id: string
  operation: AiOperation
  context: AiAnalysisContext
  /** "queued", "running", "ready" or "error". Runs from a snapshot can have other values. */
  status: string
  phase: string | null
  summary: string | null
  cards: AiAnalysisCard[]
  error: string | null
}

export interface AiChatMessage {
  id: string
  sessionId: string
  role: string
  content: string
  createdAt: string
  suggestedReplies: unknown
}

export interface AiChatThread {
  messages: AiChatMessage[]
  loading: boolean
  /** True from the user's message until the answer is complete. */
  generating: boolean
  error: string | null
}

export interface AiChatSession {
  id: string
  title?: string | null
  scope?: {type: 'all' | 'workspace'; workspaceId?: string | null} | null
  context?: {type: string; workspaceId?: string | null} | null
  createdAt?: string
  updatedAt?: string
}

export type AiChatScope =
  | {type: 'all'}
  | {type: 'workspace'; workspaceId: string; workspaceName?: string}

export interface AiChatSendRequest {
  /** The idempotency key: all retries of a message use the same one. */
  requestId: string
  text: string
  sessionId?: string | null
  scope: AiChatScope
}

export interface AiChatSessionPage {
  items: AiChatSession[]
  nextCursor: string | null
}

export interface PmAssessment {
  status?: string
  [field: string]: unknown
}

export interface PmProjectState {
  status: 'idle' | 'loading' | 'refreshing' | 'ready' | 'failed'
  assessment: PmAssessment | null
  error: string | null
  activeJobId: string | null
  emptyState: 'not_enough_activity' | null
  retryAction: 'reload' | 'refresh' | null
}

export interface PmPortfolioProject {
  workspaceId: string
  assessment?: PmAssessment | null
  [field: string]: unknown
}

export interface PmPortfolioSummary {
  id?: string
  text?: string
  createdAt?: string
  isStale?: boolean
  [field: string]: unknown
}

export interface PmPortfolioState {
  status: 'idle' | 'loading' | 'ready' | 'failed'
  projects: PmPortfolioProject[]
  summary: PmPortfolioSummary | null
  error: string | null
  summaryStatus: 'idle' | 'refreshing' | 'failed'
  summaryError: string | null
  activeSummaryJobId: string | null
  summaryEmptyState: 'no_assessments' | null
}

export interface PmDataState {
  portfolio: PmPortfolioState
  projectsByWorkspaceId: Record<string, PmProjectState>
}

export interface AiState {
  analysesByKey: Record<string, {latestResult: AiAnalysisResult; staleReason: null}>
  runsById: Record<string, AiAnalysisRun>
  chatsBySession: Record<string, AiChatThread>
  sessions: AiChatSession[]
  pm: PmDataState
}
