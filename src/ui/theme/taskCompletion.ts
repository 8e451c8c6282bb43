import type {ThemeMode} from './palettes'

/** Colors of completed tasks and of the completion animation. */
export interface TaskCompletionPalette {
  accent: string
  card: string
  cardBorder: string
  /** The check mark on `accent`. */
  check: string
  completedMeta: string
  completedTitle: string
  ringInner: string
  ringOuter: string
  titleStrike: string
}

export const TASK_COMPLETION_PALETTES: Record<ThemeMode, TaskCompletionPalette> = {
  light: {
    accent: '#D97822',
    card: '#FFF8EE',
    cardBorder: '#F0D5B5',
    check: '#FFFDF8',
    completedMeta: '#C7782A',
    completedTitle: '#B85C20',
    ringInner: '#F2C38F',
    ringOuter: '#EAA45E',
    titleStrike: '#D97822',
  },
  dark: {
    accent: '#E8A24E',
    card: '#3a2c1a',
    cardBorder: '#5a4526',
    check: '#221f1c',
    completedMeta: '#E0A559',
    completedTitle: '#E8BD73',
    ringInner: '#7a5a2c',
    ringOuter: '#9a713a',
    titleStrike: '#E8A24E',
  },
}

export const TASK_COMPLETION_COLORS = TASK_COMPLETION_PALETTES.light

/** Duration of the animation that plays when a task is completed, in milliseconds. */
export const TASK_COMPLETION_ANIMATION_DURATION = 860

/** Only completing a task is animated, not reopening it. `completed` is the state before the change. */
export const shouldAnimateTaskCompletion = (completed: boolean) => !completed
