/*
 * Gives tests an S3 storage on the local computer, with s3rver behind a small HTTP server of its
 * own. Requests that carry an uploadId and use GET or DELETE are answered here, straight from the
 * folder in which s3rver keeps unfinished uploads; the others go on to s3rver. The caller gets the
 * address with the bucket in its path, and has to call stop when done.
 */
import { readdir, rm, stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'

type Handler = (request: IncomingMessage, response: ServerResponse) => void

/** comes without types */
const S3rver = createRequire(import.meta.url)('s3rver') as new (
  options: object,
) => { callback(): Handler; configureBuckets(): Promise<void> }

export const STORAGE_KEYS = { AWS_ACCESS_KEY_ID: 'S3RVER', AWS_SECRET_ACCESS_KEY: 'S3RVER' }

/** An object storage on this computer, with one bucket. Answers the bucket's address, and the way to end it. */
export async function startObjectStorage(directory: string, bucket: string) {
  const options = { directory, silent: true, allowMismatchedSignatures: true }
  const storage = new S3rver({ ...options, configureBuckets: [{ name: bucket }] })
  await storage.configureBuckets()
  const answer = storage.callback()
  const server = createServer((request, response) => {
    const { searchParams } = new URL(request.url ?? '', 'http://storage')
    const id = searchParams.get('uploadId')
    // Has to match the place where s3rver itself puts the pieces, one folder for each upload.
    const uploads = join(directory, bucket, '._S3rver_uploads')
    // The two things about unfinished uploads that it can't do itself.
    if (id && request.method === 'GET') void listParts(join(uploads, id), response)
    else if (id && request.method === 'DELETE') {
      void rm(join(uploads, id), { recursive: true, force: true }).then(() => response.writeHead(204).end())
    } else answer(request, response)
  })
  // Port 0 lets the system choose a free one, so the address is known only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${bucket}`,
    stop: () => {
      // close waits for open connections, and clients keep theirs for later requests, so they are
      // cut first.
      server.closeAllConnections()
      return new Promise((resolve) => server.close(resolve))
    },
  }
}

async function listParts(folder: string, response: ServerResponse): Promise<void> {
  const names = await readdir(folder).catch(() => undefined)
  response.setHeader('Content-Type', 'application/xml')
  if (!names) {
    response.writeHead(404).end('<Error><Code>NoSuchUpload</Code><Message>Gone</Message></Error>')
    return
  }
  // A piece is a file named by its bare number; whatever else lies in the folder is passed over.
  const numbers = names.filter((name) => /^\d+$/.test(name))
  const parts = await Promise.all(
    numbers.map(async (number) => {
      const { size } = await stat(join(folder, number))
      return `<Part><PartNumber>${number}</PartNumber><Size>${size}</Size><ETag>"${number}"</ETag></Part>`
    }),
  )
  response.end(`<ListPartsResult>${parts.join('')}<IsTruncated>false</IsTruncated></ListPartsResult>`)
}
