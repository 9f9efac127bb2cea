/** The record that an answer holds; undefined for a web page, or whatever else somebody on the way may send. */
export function parseAnswer(text: string | undefined): Readonly<Record<string, unknown>> | undefined {
  try {
    const answer: unknown = JSON.parse(text ?? '')
    return typeof answer === 'object' && answer !== null ? (answer as Record<string, unknown>) : undefined
  } catch {
    return undefined
  }
}
