import {localizedCopy} from '@/i18n/localizedCopy'

export const agentsCopy = localizedCopy({
  ru: {title: 'Агенты'},
  en: {title: 'Agents'},
  es: {title: 'Agentes'},
})
