type Ask = (method: string, params?: Record<string, unknown>) => Promise<Record<string, unknown>>

const LONGEST_WAIT_MS = 5000
/** The page's shape decides. */
const ANY_HEIGHT = 10_000
/** A page that stands still sends fewer that nobody has asked for. */
const ALIKE_IN_MOTION = 4

/**
 * A small picture of a page that costs next to nothing while the page stands still: the browser sends one when it has
 * drawn, already at its size. A page that moves would have it send sixty a second, so it is stopped after a newer one,
 * `redrawn` hears of that, and it is started again when somebody asks.
 */
export class Thumbnail {
  readonly #ask: Ask
  readonly #redrawn: () => void
  #width = 0
  #newest?: Buffer
  #isFollowing = false
  #isMoving = false
  /** Pictures since the last one that somebody waited for. */
  #unasked = 0
  #waiting: ((picture: Buffer) => void)[] = []

  constructor(ask: Ask, redrawn: () => void) {
    this.#ask = ask
    this.#redrawn = redrawn
  }

  /** A PNG with this width of what the page shows now. */
  async take(width: number): Promise<Buffer> {
    if (this.#newest && this.#isFollowing && width === this.#width) return this.#newest
    this.#width = width
    const picture = this.#next()
    if (this.#isFollowing) return picture
    this.#isFollowing = true
    const size = { maxWidth: width, maxHeight: ANY_HEIGHT }
    const start = this.#ask('Page.startScreencast', { format: 'png', ...size })
    // A page that ends now lets down both.
    return (await Promise.all([picture, start]))[0]
  }

  /** The browser's next picture. */
  receive({ data, sessionId }: Record<string, unknown>): void {
    this.#ask('Page.screencastFrameAck', { sessionId }).catch(() => {})
    // One that was on its way when they were stopped tells nothing about the page.
    if (!this.#isFollowing) return
    const before = this.#newest
    const picture = Buffer.from(String(data), 'base64')
    this.#newest = picture
    this.#unasked = this.#waiting.length > 0 ? 0 : this.#unasked + 1
    // What moves may be out of sight, or too small for a picture of this size.
    if (before?.equals(picture) && this.#unasked < ALIKE_IN_MOTION) this.#isMoving = false
    else if (this.#unasked > 0) this.#isMoving = true
    for (const resolve of this.#waiting.splice(0)) resolve(picture)
    // Each picture costs more than many frames of the page: one that was moving isn't waited for to move again.
    if (!this.#isMoving) return
    this.#stop()
    this.#redrawn()
  }

  /** The page has gone. */
  end(): void {
    this.#newest = undefined
    if (!this.#isFollowing) return
    this.#stop()
    this.#redrawn()
  }

  #stop(): void {
    if (!this.#isFollowing) return
    this.#isFollowing = false
    this.#ask('Page.stopScreencast').catch(() => {})
  }

  #next(): Promise<Buffer> {
    return new Promise((resolve, reject) => {
      const limit = setTimeout(() => {
        this.#waiting = this.#waiting.filter((waiting) => waiting !== take)
        this.#stop()
        reject(new Error('The page shows no picture'))
      }, LONGEST_WAIT_MS)
      const take = (picture: Buffer) => {
        clearTimeout(limit)
        resolve(picture)
      }
      this.#waiting.push(take)
    })
  }
}
