import { join } from 'node:path'
import type { DisplayMemory } from '../../bridge/seats'
import { readStoredJson, writeStoredJson } from '../files/stored-json'
import { getUserDataPath } from '../own-folders'

const filePath = () => join(getUserDataPath(), 'displays.json')

/** What this computer knows of its displays; nothing yet where the file is missing or damaged. */
export function readDisplayMemory(): DisplayMemory {
  const { seen, chosen } = (readStoredJson(filePath()) ?? {}) as Partial<DisplayMemory>
  return { seen: Array.isArray(seen) ? seen : [], chosen: { ...chosen } }
}

/** A full disk keeps no screen from opening. */
export function rememberDisplays(memory: DisplayMemory): void {
  try {
    writeStoredJson(filePath(), memory)
  } catch (error) {
    console.warn('The choice of a display could not be stored:', error)
  }
}
