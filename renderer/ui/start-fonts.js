// Runs while the browser still reads the window's program. The window's letters lie in about a hundred files, and the
// browser fetches one when a text first needs it. So those that stood here after the last start are fetched at once.
{
  const KEY = 'selvane-start-letters'
  /** The window is whole by then. */
  const SETTLED_MS = 5000

  document.fonts.load('1em "Noto Sans SC Variable"', localStorage.getItem(KEY) ?? '').catch(() => {})

  // As long as one of the files isn't there, the first text also needs a font of the system.
  new Worker('./system-fonts.js')

  /** Which of the letters stands for a file of the font. */
  const findLetter = (letters, { unicodeRange }) => {
    const ranges = unicodeRange
      .split(',')
      .map((range) => range.match(/[0-9a-f]+/gi).map((code) => Number.parseInt(code, 16)))
    const isInFile = (code) => ranges.some(([first, last = first]) => code >= first && code <= last)
    return letters.find((letter) => isInFile(letter.codePointAt(0))) ?? ''
  }

  const remember = () => {
    const hints = [...document.querySelectorAll('[placeholder]')].map(({ placeholder }) => placeholder)
    const letters = [...new Set(document.body.textContent + hints.join(''))]
    // The browser looks for every letter in all files, so one for each file saves it most of the work.
    const needed = new Set([...document.fonts].map((file) => findLetter(letters, file)))
    localStorage.setItem(KEY, [...needed].join(''))
  }
  addEventListener('load', () => setTimeout(remember, SETTLED_MS))
}
