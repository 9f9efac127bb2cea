import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/**
 * Holds up a page as an endless loop would, but for exactly as long as a test needs it: the script that `run` is given
 * waits for an answer without letting go of the page. Answers how to let it go on.
 */
export async function holdPage(run: (script: string) => Promise<unknown>): Promise<() => void> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const asked = once(server, 'request')
  const script = `{
    const question = new XMLHttpRequest()
    question.open('GET', 'http://127.0.0.1:${port}', false)
    question.send()
  }`
  run(script).catch(() => {})
  const [, answer] = (await asked) as [unknown, ServerResponse]
  return () => {
    answer.writeHead(200, { 'Access-Control-Allow-Origin': '*', Connection: 'close' }).end()
    server.close()
  }
}
