import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'

/** One act of a scripted reply. */
type ReplyStep =
  /** a piece of answer text */
  | string
  | { readonly reasoning: string }
  /** goes on when the promise is kept; `new Promise(() => {})` hangs for ever */
  | { readonly wait: Promise<unknown> }
  /** sent as it stands: half a character, a line that is no event */
  | { readonly bytes: Uint8Array | string }
  /** ends the connection in the middle of the reply */
  | 'break off'

export type Reply =
  | readonly ReplyStep[]
  /** a refusal */
  | { readonly status: number; readonly body: unknown }

export interface ChatCall {
  readonly path: string
  readonly headers: Readonly<Record<string, unknown>>
  readonly body: {
    readonly model: string
    readonly messages: readonly { readonly role: string; readonly content: string }[]
    readonly [parameter: string]: unknown
  }
}

/** What goes over the wire for a piece of a streamed reply. */
export const event = (delta: Readonly<Record<string, unknown>>) =>
  `data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`

/**
 * A chat service that answers as it is told to: `answer` gives the reply to each call. Model lists name "small" and
 * "large" to whoever has the key. Any address that ends as usual will do.
 */
export async function startChatService(answer: (call: ChatCall) => Reply | Promise<Reply>, key = '') {
  const calls: ChatCall[] = []
  const server = createServer(async (request, response) => {
    const { url: path = '', headers } = request
    const givenKey = headers.authorization?.replace('Bearer ', '') ?? headers['x-api-key'] ?? ''
    if (key && givenKey !== key) {
      const message = `Incorrect API key provided: ${givenKey}`
      return refuse(response, { status: 401, body: { error: { message } } })
    }
    if (path.endsWith('/models')) {
      return refuse(response, { status: 200, body: { data: [{ id: 'small' }, { id: 'large' }] } })
    }
    const call = { path, headers, body: (await json(request)) as ChatCall['body'] }
    calls.push(call)
    const reply = await answer(call)
    if ('status' in reply) return refuse(response, reply)
    await play(response, reply)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    /** the chat requests so far */
    calls: calls as readonly ChatCall[],
    async stop() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

function refuse(response: ServerResponse, { status, body }: { status: number; body: unknown }): void {
  const isPage = typeof body === 'string'
  response.writeHead(status, { 'Content-Type': isPage ? 'text/html' : 'application/json' })
  response.end(isPage ? body : JSON.stringify(body))
}

async function play(response: ServerResponse, steps: readonly ReplyStep[]): Promise<void> {
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  response.flushHeaders()
  for (const step of steps) {
    if (step === 'break off') {
      // The pieces before it shall arrive.
      await new Promise((resolve) => setTimeout(resolve, 50))
      response.destroy()
      return
    }
    if (typeof step === 'string') response.write(event({ content: step }))
    else if ('reasoning' in step) response.write(event({ reasoning_content: step.reasoning }))
    else if ('wait' in step) await step.wait
    else {
      response.write(step.bytes)
      // A packet of its own, or the pieces would be put together again on the way.
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  }
  response.end('data: {"choices":[]}\n\ndata: [DONE]\n\n')
}
