/** A page that is sent as it stands. */
declare module '*.html?raw' {
  const text: string
  export default text
}
