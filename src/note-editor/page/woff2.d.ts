/** The editor page's bundler imports a font file as a data URL. */
declare module '*.woff2' {
  const address: string
  export default address
}
