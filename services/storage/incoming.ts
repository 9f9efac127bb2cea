import type { Platform } from '../platform'
import type { Permission } from './addresses'
import { UPLOAD_LIFETIME_MS } from './store'

/** What has begun to come takes its whole room at once: many films could begin where there is room for one. */
export const incomingSchema = `
  CREATE TABLE IF NOT EXISTS incoming_objects (
    file_name TEXT PRIMARY KEY,
    bucket TEXT NOT NULL,
    path TEXT NOT NULL,
    size INTEGER NOT NULL,
    heard_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS incoming_by_path ON incoming_objects (bucket, path);
`

/** Those of which bytes are coming this very moment. */
const sending = new Set<string>()

export const isSending = (id: string) => sending.has(id)

export function noteIncoming({ database }: Platform, id: string, { bucket, path }: Permission, size: number) {
  database
    .prepare('INSERT OR REPLACE INTO incoming_objects VALUES (?, ?, ?, ?, ?)')
    .run(id, bucket, path, size, Date.now())
}

/** Receives bytes of it. Until long after the last ones it keeps its room. */
export async function hearOf<Result>(
  { database }: Platform,
  id: string,
  receive: () => Promise<Result>,
): Promise<Result> {
  sending.add(id)
  try {
    return await receive()
  } finally {
    sending.delete(id)
    database.prepare('UPDATE incoming_objects SET heard_at = ? WHERE file_name = ?').run(Date.now(), id)
  }
}

/** It has arrived, or never will. Answers whether it was still on its way. */
export const forgetIncoming = ({ database }: Platform, id: string) =>
  database.prepare('DELETE FROM incoming_objects WHERE file_name = ?').run(id).changes > 0

/** What the store has dropped because nobody went on with it. */
export function forgetLostUploads({ database }: Platform): void {
  database.prepare('DELETE FROM incoming_objects WHERE heard_at < ?').run(Date.now() - UPLOAD_LIFETIME_MS)
}
