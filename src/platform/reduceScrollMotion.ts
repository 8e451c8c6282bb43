/** The phone itself ends every motion at once where its settings ask for that. */
export const reduceScrollMotion = () => {}
