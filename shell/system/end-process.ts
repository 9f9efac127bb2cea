import { koffi } from './koffi'

/**
 * Ends this process. Node itself first waits for every read that is under way, and one from a network drive that has
 * gone would keep the program in memory for ever.
 */
export function endProcess(code: number): void {
  // Registered now, it comes after everybody else's last words.
  process.once('exit', (finalCode) => {
    if (process.platform === 'win32') return
    koffi().load(null).func('void _exit(int code)')(finalCode)
  })
  process.exit(code)
}
