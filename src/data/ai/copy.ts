import {localizedCopy} from '@/i18n/localizedCopy'

/** Error messages for responses that lack the expected agent or task. */
export const agentErrorCopy = localizedCopy({
  ru: {
    createdMissing: 'Сервер не вернул созданного агента.',
    updatedMissing: 'Сервер не вернул изменённого агента.',
    duplicatedMissing: 'Сервер не вернул копию агента.',
    notFound: 'Агент не найден.',
    assignmentUnconfirmed: 'Сервер не подтвердил, что задача поручена агенту.',
  },
  en: {
    createdMissing: 'The server did not return the created agent.',
    updatedMissing: 'The server did not return the updated agent.',
    duplicatedMissing: 'The server did not return the duplicated agent.',
    notFound: 'Agent not found.',
    assignmentUnconfirmed: 'The server did not confirm the assignment to the agent.',
  },
  es: {
    createdMissing: 'El servidor no devolvió el agente creado.',
    updatedMissing: 'El servidor no devolvió el agente modificado.',
    duplicatedMissing: 'El servidor no devolvió la copia del agente.',
    notFound: 'No se encontró el agente.',
    assignmentUnconfirmed: 'El servidor no confirmó que la tarea se asignó al agente.',
  },
})
