/** Here the phone itself tells what is open of its back key. */
export const interceptBrowserBack = () => () => {}
