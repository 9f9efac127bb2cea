/** Nobody has written a word of the sermon, though the marks of its header may stand there. */
export const isBlankManuscript = (manuscript: string): boolean => !/[^\s-]/.test(manuscript)
