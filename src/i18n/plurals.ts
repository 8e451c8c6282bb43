import type {AppLocale} from './locale'

type PluralCategory = 'one' | 'few' | 'many' | 'other'

/**
 * The cardinal plural rules of our three languages. They are written out because the phone's
 * JavaScript engine has no Intl.PluralRules.
 */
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

/** The Russian noun for a count: `russianPlural(3, 'задача', 'задачи', 'задач')` gives "задачи". */
export function russianPlural(count: number, one: string, few: string, many: string): string {
  const category = pluralCategory('ru', count)
  if (category === 'one') return one
  // After a fraction the noun stands in the genitive singular, which is the "few" form: 1,5 часа.
  return category === 'many' ? many : few
}
