/** How much Scripture the Bible editor gathers into one item before it starts the next. */
export const MAX_CHARS_PER_SLIDE = 500
export const MAX_VERSES_PER_SLIDE = 20
