/** Meanwhile windows are still listed under names that they no longer have. */
let renaming: Promise<void> | undefined
/** By its name now: the output that a window was opened as. */
const origins = new Map<string, string>()

export const getOrigins = (): ReadonlyMap<string, string> => origins

export const getRenaming = () => renaming

/** Open windows go on as other outputs, from their old names to new ones. */
export function renameWindows(names: Readonly<Record<string, string>>): Promise<void> {
  const renamed = Object.entries(names).map(([before, now]) => [now, origins.get(before) ?? before] as const)
  for (const before of Object.keys(names)) origins.delete(before)
  for (const [now, origin] of renamed) origins.set(now, origin)
  renaming = openOutputs.rename(names).finally(() => {
    renaming = undefined
  })
  return renaming
}

/** A window of that name is opened anew. */
export const forgetOrigin = (id: string) => origins.delete(id)
