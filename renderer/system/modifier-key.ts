// Pages without the bridge, such as the phone client, have no shortcuts to name.
export const isMac = globalThis.church?.platform === 'darwin'

/** The command modifier as shortcut texts name it. */
export const modKey = isMac ? '⌘' : 'Ctrl'
