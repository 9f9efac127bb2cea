/** Many models put code into a fence, whatever they are told. */
export const unwrapJson = (content: string) =>
  (/```(?:json)?([\s\S]*?)```/.exec(content)?.[1] ?? content).trim()
