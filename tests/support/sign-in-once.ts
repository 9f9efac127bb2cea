import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Selvane } from './selvane'

/**
 * Signing in takes its time, since the program asks only every five seconds whether the code was approved. It is
 * done for real once a run; every story then starts with a copy of what that left on the disk.
 */
export async function setup(): Promise<() => void> {
  const program = await Selvane.start()
  const folder = mkdtempSync(join(tmpdir(), 'selvane-signed-in-'))
  const template = join(folder, 'user-data')
  try {
    await program.signIn()
    await program.quit()
    // Stories count the pages that their own program opens.
    rmSync(join(program.userData, 'opened-addresses'))
    cpSync(program.userData, template, { recursive: true })
  } finally {
    await program.dispose()
  }
  process.env.SELVANE_SIGNED_IN_FOLDER = template
  return () => rmSync(folder, { recursive: true, force: true })
}
