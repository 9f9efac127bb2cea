/**
 * During a sermon nobody touches the computer, and after some minutes the system would switch its screens off. It leaves
 * them on for as long as a projector window can be seen.
 */
export function keepAwake(): void {
  const ask = () => {
    if (document.visibilityState !== 'visible') return
    navigator.wakeLock.request('screen').catch((error) => console.warn('The screens may go dark:', error))
  }
  ask()
  // Out of sight, the page loses what it was given.
  document.addEventListener('visibilitychange', ask)
}
