/** Base styles of the editor page. Colours are variables, which the app's theme sets. */
export const editorStyle = `
html, body, #root { width: 100%; height: 100%; margin: 0; }
body { overflow: hidden; font: 16px/1.5 Rubik, system-ui, sans-serif; -webkit-text-size-adjust: none; }
#root > * { height: 100%; }
.ProseMirror { box-sizing: border-box; overflow: hidden auto; padding: 4px 20px 48px; outline: none; overflow-wrap: anywhere; overscroll-behavior: contain; -webkit-tap-highlight-color: transparent; }
/*
 * Containment halves the layout time of each keystroke. "content-visibility" would save more, but makes the cursor skip
 * blocks.
 */
.ProseMirror > * { contain: layout style; }
.ProseMirror > :first-child { margin-top: 0; }
.ProseMirror.tandeo-collaborating { padding-top: 20px; }
.ProseMirror p { margin: 0 0 8px; }
/* Each paragraph's direction follows its first letter. */
.ProseMirror :is(p, h1, h2, h3, h4) { unicode-bidi: plaintext; text-align: start; }
.ProseMirror :is(h1, h2, h3, h4) { margin: 22px 0 8px; font-weight: 700; line-height: 1.25; }
.ProseMirror h1 { font-size: 26px; }
.ProseMirror h2 { font-size: 22px; }
.ProseMirror h3 { font-size: 19px; }
.ProseMirror h4 { font-size: 17px; }
/* Sizes beside text are in em units, because a phone's font size setting can double the text. */
.ProseMirror :is(ul, ol) { margin: 0 0 8px; padding-left: 1.5em; }
.ProseMirror li > p { margin-bottom: 4px; }
.ProseMirror ul[data-type="taskList"] { padding-left: 0; list-style: none; }
.ProseMirror ul[data-type="taskList"] ul[data-type="taskList"] { padding-left: 4px; }
.ProseMirror li[data-checked] { display: flex; gap: 10px; }
.ProseMirror li[data-checked] > label { flex: none; padding-top: 0.125em; }
/* The checkbox has an accessible name, so screen readers would read this copy of the text as well. */
.ProseMirror li[data-checked] > label > span { display: none; }
.ProseMirror li[data-checked] > div { flex: 1; min-width: 0; }
.ProseMirror li[data-checked] input { position: relative; display: block; width: 1.25em; height: 1.25em; margin: 0; border: 1.5px solid var(--tandeo-note-faint); border-radius: 0.375em; font-size: inherit; appearance: none; cursor: pointer; }
.ProseMirror li[data-checked] input:checked { border-color: var(--tandeo-note-caret); background: var(--tandeo-note-caret); }
.ProseMirror li[data-checked] input:checked::after { position: absolute; top: 0.0625em; left: 0.3125em; width: 0.3125em; height: 0.625em; border: solid var(--tandeo-note-ground); border-width: 0 0.125em 0.125em 0; transform: rotate(45deg); content: ''; }
.ProseMirror li[data-checked] input:focus-visible { outline: 2px solid var(--tandeo-note-caret); outline-offset: 2px; }
.ProseMirror li[data-checked="true"] > div > p { color: var(--tandeo-note-quote); text-decoration: line-through; }
.ProseMirror blockquote { margin: 0 0 8px; padding-left: 14px; border-left: 3px solid; }
.ProseMirror hr { height: 1px; margin: 20px 0; border: 0; }
.ProseMirror a { color: inherit; text-decoration: underline; text-decoration-color: var(--tandeo-note-caret); text-underline-offset: 3px; cursor: pointer; }
.ProseMirror code { padding: 1px 5px; border-radius: 5px; background: color-mix(in srgb, var(--tandeo-note-border) 45%, transparent); font: 0.9em/1.5 ui-monospace, Menlo, monospace; }
.ProseMirror pre { margin: 0 0 8px; padding: 12px 14px; border-radius: 12px; background: color-mix(in srgb, var(--tandeo-note-border) 45%, transparent); white-space: pre-wrap; }
.ProseMirror pre code { padding: 0; background: none; }
.ProseMirror mark { border-radius: 3px; color: inherit; }
/* Only rendered when the image can't be loaded, for example offline. */
.ProseMirror img { position: relative; }
.ProseMirror img::before { display: block; height: 84px; content: ''; }
.ProseMirror img::after { position: absolute; inset: 0; border: 1px dashed var(--tandeo-note-border); border-radius: 14px; background: url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='28' height='28' viewBox='0 0 24 24' fill='none' stroke='%239a9188' stroke-width='1.6' stroke-linecap='round' stroke-linejoin='round'%3E%3Cpath d='M4 5h16v14H4zM4 16l4-4 3 3 4-5 5 6M3 3l18 18'/%3E%3C/svg%3E") center no-repeat var(--tandeo-note-ground); content: ''; }
.ProseMirror .ProseMirror-selectednode { outline: 2px solid var(--tandeo-note-caret); border-radius: 12px; }
.ProseMirror p.is-editor-empty:first-child::before { float: left; height: 0; content: attr(data-placeholder); pointer-events: none; }
.tandeo-unknown-block { margin: 0 0 8px; padding: 10px 14px; border: 1px dashed var(--tandeo-note-border); border-radius: 12px; color: var(--tandeo-note-quote); white-space: pre-wrap; }
.collaboration-carets__caret { position: relative; margin: 0 -1px; border-left: 2px solid; border-right: 0; pointer-events: none; word-break: normal; }
.collaboration-carets__label { position: absolute; z-index: 50; top: -1.65em; left: 0; box-sizing: border-box; max-width: 140px; padding: 0 8px; overflow: hidden; border-radius: 999px; box-shadow: 0 8px 20px rgb(0 0 0 / 16%); color: #fff; font: 600 11px/20px system-ui, Inter, sans-serif; text-overflow: ellipsis; white-space: nowrap; user-select: none; pointer-events: none; }
.tandeo-audio-block { margin: 12px 0; padding: 12px 14px; border: 1px solid #e6ded1; border-radius: 14px; background: #faf7f1; color: #6b6258; font: 500 14px/1.4 system-ui, Inter, sans-serif; }
`
