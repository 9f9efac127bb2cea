/*
 * Gathers the bridge's operations for cloud programs, uploads and the backgrounds of a space under
 * one object. The left names are what pages call; the right ones must be operations of the bridge,
 * which the type of bridgeMembers checks. Renaming a member here leaves the bridge untouched.
 */
import { bridgeMembers } from './members'

export const cloudAPI = bridgeMembers({
  saveToBuffer: 'saveToBuffer',
  prepareCloudProgram: 'prepareCloudProgram',
  loadFromUrl: 'loadProgramFromUrl',
  loadFromBuffer: 'loadProgramFromBuffer',
  exportCleanManifestDebug: 'exportCleanManifestDebug',
  downloadFileToDisk: 'downloadFileToDisk',
  uploadToSignedUrl: 'uploadToSignedUrl',
  getUploadTasks: 'getCloudUploadTasks',
  retryUploadTask: 'retryCloudUploadTask',
  removeUploadTask: 'removeCloudUploadTask',
  onUploadProgress: 'onUploadToSignedUrlProgress',
  resolveCloudResource: 'resolveCloudResource',
  downloadPortableQZ: 'downloadPortableQZ',
  uploadUserBg: 'uploadUserBg',
  syncSpaceBackgrounds: 'syncSpaceBackgrounds',
  saveBgMetadata: 'syncSaveBgMetadata',
  deleteUserSpaceBg: 'deleteUserSpaceBg',
  saveBgStylePreset: 'saveBgStylePreset',
  deleteBgStylePreset: 'deleteBgStylePreset',
})
