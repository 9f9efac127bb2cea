// Runs while the browser still reads the window's program. The window's letters lie in about a hundred files, and the
// browser fetches one when a text first needs it. So those that stood here after the last start are fetched at once.
{
  const KEY = 'selvane-start-letters'
  /** The window is whole by then. */
  const SETTLED_MS = 5000

  document.fonts.load('1em "Noto Sans SC Variable"', localStorage.getItem(KEY) ?? '').catch(() => {})

  // As long as one of the files isn't there, the first text also needs a font of the system.
  new Worker('./system-fonts.js')

  const remember = () => {
    const hints = [...document.querySelectorAll('[placeholder]')].map(({ placeholder }) => placeholder)
    const letters = new Set(document.body.textContent + hints.join(''))
    localStorage.setItem(KEY, [...letters].sort().join(''))
  }
  addEventListener('load', () => setTimeout(remember, SETTLED_MS))
}
