const FAMILY = 'Noto Sans SC Variable'

/**
 * The program's Chinese font comes in a hundred files, loaded as their characters appear. Here they are loaded ahead,
 * so that no page has to wait for its text in front of everybody.
 */
export async function loadOwnFont(): Promise<void> {
  // Windows has the font that programmes ask for by default.
  if (church.platform === 'win32') return
  const files = [...document.fonts].filter((face) => face.family.includes(FAMILY))
  // The commonest characters come last. One by one, to leave room for the page itself.
  for (const file of files.reverse()) {
    // A Latin font that isn't on this computer has nothing to load.
    await file.load().catch(() => {})
  }
}
