/*
 * Runs the import benchmark and prints its result as JSON.
 */
import { test } from 'vitest'
import { benchImport } from '../../../scripts/bench/import.bench'
test('bench', async () => { process.stdout.write(JSON.stringify(await benchImport(), null, 1)) }, 600000)
