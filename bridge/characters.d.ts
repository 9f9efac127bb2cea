declare module 'opencc-js/dict/TSCharacters' {
  /** "萬 万|與 与": each Traditional character with its Simplified ones */
  const characters: string
  export default characters
}
