/**
 * Tells one opened programme from every other, also from a copy of the same file or the same file opened again. It stays
 * through saving, renaming and crashes, and travels with whatever is handed over later: a sermon's words, drafts, copies.
 * What comes back with another mark belongs to a programme that has left the editor.
 */
export type ProgramMark = string
