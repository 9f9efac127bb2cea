/*
 * Opens one database folder first without and then twice with an added column, and checks that its
 * fill runs a single time.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openDatabase } from './database'

test('what an older version has stored gets the columns that are new, once', async () => {
  const folder = await mkdtemp(join(tmpdir(), '.selvane-database-'))
  const schema = ['CREATE TABLE IF NOT EXISTS songs (name TEXT)']
  const added = [
    {
      table: 'songs',
      column: 'initial',
      type: 'TEXT',
      fill: 'UPDATE songs SET initial = substr(name, 1, 1)',
    },
  ]
  const older = openDatabase(folder, schema)
  older.exec(`INSERT INTO songs VALUES ('Abide')`)
  older.close()
  // The first pass adds the column and fills it with 'A' out of 'Abide'. The second finds the
  // column and must leave 'changed' alone, as a repeated fill would bring back 'A'.
  for (const expected of ['A', 'changed']) {
    const database = openDatabase(folder, schema, added)
    expect(database.prepare('SELECT initial FROM songs').pluck().get()).toBe(expected)
    database.exec(`UPDATE songs SET initial = 'changed'`)
    database.close()
  }
  await rm(folder, { recursive: true })
})
