import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { RecentFile } from '../bridge/records/files'
import { readStoredJson, writeStoredJson } from './files/stored-json'
import { getUserDataPath } from './own-folders'

const MAX_RECENT_FILES = 10

/** The files opened last, latest first; files that have gone since are dropped from the stored list too. */
export function getRecentFiles(): RecentFile[] {
  const stored = readRecentFilesFromDisk()
  const existing = stored.filter(({ filePath }) => existsSync(filePath))
  if (existing.length < stored.length) writeRecentFilesToDisk(existing)
  return existing
}

export function addRecentFile(filePath: string): void {
  const others = readRecentFilesFromDisk().filter((file) => !isSamePath(file.filePath, filePath))
  writeRecentFilesToDisk([{ filePath, openedAt: Date.now() }, ...others].slice(0, MAX_RECENT_FILES))
}

export function removeRecentFile(filePath: string): void {
  writeRecentFilesToDisk(readRecentFilesFromDisk().filter((file) => !isSamePath(file.filePath, filePath)))
}

export function clearRecentFiles(): void {
  writeRecentFilesToDisk([])
}

function recentFilesPath(): string {
  return join(getUserDataPath(), 'recent-files.json')
}

/** A damaged list reads as far as it makes sense: a lost list is a nuisance, a program that won't start is worse. */
function readRecentFilesFromDisk(): RecentFile[] {
  const stored = readStoredJson(recentFilesPath())
  return Array.isArray(stored) ? stored.filter((file) => typeof file?.filePath === 'string') : []
}

function writeRecentFilesToDisk(files: readonly RecentFile[]): void {
  try {
    writeStoredJson(recentFilesPath(), files)
  } catch {
    // The list is a convenience: opening and saving programmes goes on without it.
  }
}

/** Only Linux keeps two files apart whose names differ in letter case. */
function isSamePath(a: string, b: string): boolean {
  return process.platform === 'linux' ? a === b : a.toLowerCase() === b.toLowerCase()
}
