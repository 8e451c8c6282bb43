import {i18n} from './i18n'
import {localizedCopy} from './localizedCopy'

const copy = localizedCopy({
  ru: {cancel: 'Отмена', total: (count: number) => `Всего: ${count}`, help: {open: 'Открыть'}},
  en: {cancel: 'Cancel', total: count => `Total: ${count}`, help: {open: 'Open'}},
  es: {cancel: 'Cancelar', total: count => `Total: ${count}`, help: {open: 'Abrir'}},
})

test('copy is read in the current language, but a stored group keeps its own', () => {
  i18n.setLanguage('ru')
  const kept = copy.help
  expect(copy.total(3)).toBe('Всего: 3')

  i18n.setLanguage('en-GB')
  expect(copy.cancel).toBe('Cancel')
  expect({...copy}.help.open).toBe('Open')
  expect(kept.open).toBe('Открыть')

  i18n.setLanguage('de')
  expect(copy.cancel).toBe('Отмена')
})

test('missing and extra keys are type errors', () => {
  const ru = {title: 'Заметка', found: (count: number) => `Найдено: ${count}`}
  // @ts-expect-error: English has no `found`
  localizedCopy({ru, en: {title: 'Note'}, es: {title: 'Nota', found: () => ''}})
  // @ts-expect-error: `found` is a function
  localizedCopy({ru, en: {title: 'Note', found: ''}, es: {title: 'Nota', found: () => ''}})
  localizedCopy({
    ru: {title: 'Заметка'},
    // @ts-expect-error: no such key in Russian
    en: {title: 'Note', subtitle: ''},
    es: {title: 'Nota'},
  })
})
