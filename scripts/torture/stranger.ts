import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Another computer whose owner would like to know who opens his files. */
class Stranger {
  private readonly server = createServer((request, response) => {
    this.calls.push(request.url ?? '')
    response.end()
  })
  private calls: string[] = []

  async listens(): Promise<void> {
    this.server.listen(0, '127.0.0.1')
    await once(this.server, 'listening')
  }

  /** An address of his; the name tells afterwards how it got through. */
  address = (name: string) => `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/${name}`

  heardNothing(): void {
    const [call] = this.calls.splice(0)
    if (call) throw new Error(`a stranger was called: ${call}`)
  }

  leaves(): void {
    this.server.close()
  }
}

export const stranger = new Stranger()
