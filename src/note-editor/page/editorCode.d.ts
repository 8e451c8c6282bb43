/** The script of the editor page, bundled from `main.ts` before the app is built. */
export const editorCode: string
