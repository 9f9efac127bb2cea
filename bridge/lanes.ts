/** Takes work in, and answers with its result. */
export type Lane = <Result>(work: () => Promise<Result>) => Promise<Result>

/** Does so many things at a time. What comes after them waits in line. */
export function createLane(most: number): Lane {
  const waiting: (() => void)[] = []
  let busy = 0
  return async (work) => {
    if (busy < most) busy += 1
    else await new Promise<void>((resolve) => waiting.push(resolve))
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else busy -= 1
    }
  }
}

/** For each key one thing at a time: whoever sends a hundred holds up nobody but themselves. */
export function createLanes(): <Result>(key: string, work: () => Promise<Result>) => Promise<Result> {
  const lanes = new Map<string, { readonly lane: Lane; users: number }>()
  return async (key, work) => {
    const found = lanes.get(key) ?? { lane: createLane(1), users: 0 }
    lanes.set(key, found)
    found.users += 1
    try {
      return await found.lane(work)
    } finally {
      found.users -= 1
      if (found.users === 0) lanes.delete(key)
    }
  }
}
