/** The signed-in account as windows see it. */
interface SignedInUser {
  readonly id: string
  readonly email: string
}

/** A copy of the sign-in for windows and listeners. Signed out, every field but the first is null. */
export interface AuthState {
  readonly isAuthenticated: boolean
  readonly user: SignedInUser | null
  /** As stored, possibly expired: ask `getToken` for one that works. */
  readonly accessToken: string | null
  readonly lastVerifiedAt: number | null
  readonly deviceName: string | null
  readonly boundAt: number | null
}

/** The platform's answer to the start of a sign-in, passed on unchanged. */
export interface DeviceAuthorization {
  /** What the person types into the browser. */
  readonly userCode: string
  readonly verificationUrl: string
  /** What this installation polls with. */
  readonly deviceCode: string
}

export interface SpaceInfo {
  readonly id: string
  readonly name: string
  readonly type: 'personal' | 'team'
  readonly storageUsedBytes: number
  readonly storageQuotaBytes: number
  readonly teamId?: string
  readonly teamName?: string
}

export interface NetworkStatus {
  readonly online: boolean
  /** Whether the web service answered its last health check. */
  readonly serverReachable: boolean
}

/** An edit lock on a cloud programme file. Times are ISO 8601 texts. */
export interface CloudFileLock {
  readonly lockedBy: { readonly id: string; readonly displayName: string }
  readonly deviceName?: string
  readonly lockedAt: string
  readonly expiresAt: string
}

/** The cloud programme file that the editor has open. */
export interface CloudFileSession {
  readonly spaceId: string
  readonly fileId: string
  readonly fileName: string
  /** Numbers come again once the platform was restored from a backup. */
  readonly version: number
  /** The name of that version, which never comes again. Absent where an older app or platform has told none. */
  readonly versionId?: string
  /**
   * The ids of all versions that its words have grown from, the newest first. Before that one stand saves whose answer
   * hasn't come: they may have arrived.
   */
  readonly lineage?: readonly string[]
  /** the editor's own, as it was granted last */
  readonly lock: CloudFileLock | null
}
