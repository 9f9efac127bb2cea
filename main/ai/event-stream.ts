/** The data of each event of a stream, as it arrives. Characters and lines may be spread over several pieces. */
export async function* readEventStream(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const bytes of body) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n')
    rest = lines.pop()!
    for (const line of lines) yield* readData(line)
  }
  yield* readData(rest + decoder.decode())
}

function* readData(line: string): Generator<string> {
  const data = line.startsWith('data:') && line.slice('data:'.length).trim()
  // Some services keep the connection awake with empty ones.
  if (data) yield data
}
