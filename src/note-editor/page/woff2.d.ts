/** A face as a data address, as the page's bundler reads it. */
declare module '*.woff2' {
  const address: string
  export default address
}
