/** The consent request of most AI features. Its label is a key for the translations. */
export const TEXT_CONSENT_REQUEST = {dataLabel: 'выбранного текста и контекста'}
