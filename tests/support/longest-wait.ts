/**
 * What a test waits for comes, however busy the machine is: only what never comes takes this long. `npm run check` asks
 * for a quicker answer.
 */
export const LONGEST_WAIT_MS = 1000 * Number(process.env.SELVANE_PATIENCE ?? 60)
