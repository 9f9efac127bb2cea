/** A question to the web service that any thread can ask. */
export interface ServiceRequest {
  /** for its failure: "Sync API" */
  readonly name: string
  readonly path: string
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly timeout: number
  /** JSON */
  readonly body?: string
}

/** Screens choose their words by what these failures say, so the texts stay as they are. */
export async function sendRequest<Answer>(request: ServiceRequest): Promise<Answer> {
  const { name, path, url, headers, timeout, body } = request
  const method = body ? 'POST' : 'GET'
  const response = await fetch(url, { method, headers, body, signal: AbortSignal.timeout(timeout) })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`${name} ${body ? 'POST ' : ''}${path} failed: HTTP ${response.status}`)
  }
  return (await response.json()) as Answer
}
