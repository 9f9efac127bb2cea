import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { S3Store } from '@tus/s3-store'
import type { Response } from 'express'
import { StorageRefusal } from '../storage/refusal'
import { type ByteStore, UPLOAD_LIFETIME_MS } from '../storage/store'

interface ServiceError {
  readonly name?: string
  readonly $metadata?: { readonly httpStatusCode?: number }
}

/** Keeps files in a bucket of an object storage. Whoever may use it stands in AWS_ACCESS_KEY_ID and its like. */
export class BucketStore extends S3Store implements ByteStore {
  constructor({ origin, pathname }: URL) {
    const bucket = pathname.replace(/^\/|\/$/g, '')
    if (!bucket || bucket.includes('/'))
      throw new Error('PLATFORM_BUCKET has to end in the name of the bucket')
    super({
      expirationPeriodInMilliseconds: UPLOAD_LIFETIME_MS,
      // Not every storage knows them.
      useTags: false,
      s3ClientConfig: {
        bucket,
        endpoint: origin,
        forcePathStyle: true,
        region: process.env.AWS_REGION ?? 'us-east-1',
        requestChecksumCalculation: 'WHEN_REQUIRED',
        responseChecksumValidation: 'WHEN_REQUIRED',
      },
    })
  }

  /** Passes the bytes on, so that the bucket can stay closed to everybody else. */
  async send(id: string, response: Response): Promise<void> {
    const range = response.req.get('range')
    const found = await this.client
      .getObject({ Bucket: this.bucket, Key: id, ...(range && { Range: range }) })
      .catch((error: ServiceError) => {
        const { httpStatusCode: status = 500 } = error.$metadata ?? {}
        if (status === 416) throw new StorageRefusal(416, 'Range', 'The range is not satisfiable')
        if (status === 404) throw new StorageRefusal(404, 'not_found', 'Object not found')
        throw error
      })
    response.status(found.ContentRange ? 206 : 200).set({
      'Accept-Ranges': 'bytes',
      'Content-Length': String(found.ContentLength),
      ...(found.ContentRange && { 'Content-Range': found.ContentRange }),
    })
    // Whoever hangs up has seen enough.
    await pipeline(found.Body as Readable, response).catch(() => response.destroy())
  }

  /** What the storage has taken is its own to keep. */
  async keep(): Promise<void> {}

  async holds(id: string, size: number): Promise<boolean> {
    try {
      const found = await this.client.headObject({ Bucket: this.bucket, Key: id })
      return found.ContentLength === size
    } catch (error) {
      if ((error as ServiceError).$metadata?.httpStatusCode === 404) return false
      throw error
    }
  }

  async drop(id: string): Promise<void> {
    // Ends an unfinished upload; a finished one is none any more.
    await this.remove(id).catch(() => {})
    await this.client.deleteObjects({
      Bucket: this.bucket,
      Delete: { Objects: [{ Key: id }, { Key: this.infoKey(id) }] },
    })
  }
}
