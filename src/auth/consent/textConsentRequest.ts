/** Asks for what most AI features send, in the words by which the question's texts know it. */
export const TEXT_CONSENT_REQUEST = {dataLabel: 'выбранного текста и контекста'}
