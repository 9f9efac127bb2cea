declare module 'opencc-js/dict/TSCharacters' {
  /** "萬 万|與 与": each Traditional character with its Simplified ones */
  const characters: string
  export default characters
}

declare module 'opencc-js/dict/STCharacters' {
  /** The same the other way. A letter that both scripts have stands first among its own forms. */
  const characters: string
  export default characters
}
