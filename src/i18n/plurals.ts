import type {AppLocale} from './locale'

type PluralCategory = 'one' | 'few' | 'many' | 'other'

/** Returns the plural category of a count. Written by hand, because Hermes has no `Intl.PluralRules`. */
export function pluralCategory(language: AppLocale, count: number): PluralCategory {
  const n = Math.abs(count)
  if (language === 'en') return n === 1 ? 'one' : 'other'
  if (language === 'es') {
    if (n === 1) return 'one'
    return n !== 0 && n % 1_000_000 === 0 ? 'many' : 'other'
  }
  if (!Number.isInteger(n)) return 'other'
  const lastTwo = n % 100
  const last = n % 10
  if (last === 1 && lastTwo !== 11) return 'one'
  if (last >= 2 && last <= 4 && (lastTwo < 12 || lastTwo > 14)) return 'few'
  return 'many'
}

/**
 * Returns the Russian noun form for a count: `russianPlural(3, 'задача', 'задачи', 'задач')` returns
 * "задачи".
 */
export function russianPlural(count: number, one: string, few: string, many: string): string {
  const category = pluralCategory('ru', count)
  if (category === 'one') return one
  // Fractions take the genitive singular, which is the "few" form: 1,5 часа.
  return category === 'many' ? many : few
}
