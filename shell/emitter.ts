import type { ShellEvent } from './types'

type Listener<Args extends unknown[]> = (event: ShellEvent, ...args: Args) => void

/** Typed events whose listeners can refuse what is about to happen. `Events` maps names to arguments. */
export class Emitter<Events extends { [name: string]: unknown[] }> {
  readonly #listeners = new Map<keyof Events, { listener: unknown; once: boolean }[]>()

  on<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): this {
    return this.#add(name, listener, false)
  }

  once<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): this {
    return this.#add(name, listener, true)
  }

  removeListener<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>): this {
    const rest = this.#listeners.get(name) ?? []
    const index = rest.findIndex((entry) => entry.listener === listener)
    if (index >= 0) this.#listeners.set(name, rest.toSpliced(index, 1))
    return this
  }

  listenerCount(name: keyof Events): number {
    return this.#listeners.get(name)?.length ?? 0
  }

  /** Calls every listener; tells whether nobody refused. */
  emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): boolean {
    let defaultPrevented = false
    const event: ShellEvent = {
      get defaultPrevented() {
        return defaultPrevented
      },
      preventDefault() {
        defaultPrevented = true
      },
    }
    for (const { listener, once } of this.#listeners.get(name) ?? []) {
      if (once) this.removeListener(name, listener as Listener<Events[Name]>)
      // One faulty listener must not keep a window from closing or a service from going on.
      try {
        ;(listener as Listener<Events[Name]>)(event, ...args)
      } catch (error) {
        console.error(`A listener of '${String(name)}' failed:`, error)
      }
    }
    return !defaultPrevented
  }

  #add(name: keyof Events, listener: unknown, once: boolean): this {
    this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), { listener, once }])
    return this
  }
}
