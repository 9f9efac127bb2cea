import { spawn } from 'node:child_process'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { PushName, PushPayload } from '../../bridge/push'
import type { DownloadProgress, UpdateInfo } from '../../bridge/records'
import { KnownFailure, type Said, say } from '../../bridge/say'
import { app, type BrowserWindow, dialog } from '../../shell'
import { explainFileError, explainFullDisk } from '../files/file-errors'
import { downloadManager } from '../resources/download-manager'
import { safeSendToWindow } from '../windows/safe-send'
import { hasOpenScreens } from '../windows/screens'
import {
  confirmVersion,
  findTakenBack,
  installVersion,
  isOnTrial,
  keepWayBack,
  markReady,
  readFailedVersion,
  readReadyVersion,
} from './install'
import {
  type AnnouncedFile,
  type AnnouncedRelease,
  type InstalledRelease,
  installRoot,
  isNewer,
  readAnnouncement,
  readInstalledRelease,
  runningVersion,
} from './release'

/** As releases name it. */
const SYSTEM = `${process.platform}-${process.arch}`
const FIRST_CHECK_DELAY_MS = 3000
/** A new version whose editor isn't there by then makes room for the one before it. */
const LONGEST_START_MS = 30_000
/** How often to see whether the service is over. */
const PATIENCE_MS = 10_000

/** In the middle of a service no question takes the keyboard, and no unpacking the computer's time. */
async function waitForEndOfProjection(): Promise<void> {
  while (hasOpenScreens()) await wait(PATIENCE_MS, undefined, { ref: false })
}

/** The words of the system and of servers are for the log. */
function explain(error: unknown, otherwise: 'update-server-unreachable' | 'update-damaged'): Required<Said> {
  const explained = explainFileError(error)
  const { message, said } = explained as Said
  return said ? { message, said } : say(otherwise)
}

/** Looks for newer versions and brings them, when the user wants them. */
export class UpdaterService {
  private readonly installed: InstalledRelease = readInstalledRelease()
  private found?: AnnouncedRelease
  private download?: Promise<void>

  constructor(private readonly mainWindow: BrowserWindow) {}

  private push<Name extends PushName>(name: Name, ...payload: PushPayload<Name>): void {
    safeSendToWindow(this.mainWindow, name, ...payload)
  }

  private tellFailure({ message, said }: Required<Said>): void {
    this.push('onUpdateError', message, said)
  }

  private fail(error: unknown, otherwise: Parameters<typeof explain>[1]): never {
    console.error('更新检查失败:', error)
    const explained = explain(error, otherwise)
    this.tellFailure(explained)
    throw new KnownFailure(explained, { cause: error })
  }

  /** Whoever finds the version before again wants to know why. */
  async tellTakenBack(): Promise<void> {
    const back = await findTakenBack(installRoot(), runningVersion())
    if (back) this.tellFailure(say(back.hasFailed ? 'update-not-started' : 'update-cut-short', back))
  }

  /** Answers what the feed has. Whether to fetch it is asked in a dialog of its own. */
  async checkForUpdates(): Promise<UpdateInfo> {
    console.info('正在检查更新...')
    this.push('onCheckingForUpdate')
    try {
      const release = await readAnnouncement(this.installed)
      if (!release || !(await this.isWanted(release))) {
        console.info('当前已是最新版本:', this.installed.version)
        this.push('onUpdateNotAvailable', { version: this.installed.version })
        return { version: this.installed.version }
      }
      const { version, releaseDate, releaseNotes } = release
      console.info('发现新版本:', version)
      this.found = release
      const info = { version, releaseDate, releaseNotes }
      if (version === (await readReadyVersion(installRoot()))) {
        this.offerReady(info)
        return info
      }
      this.push('onUpdateAvailable', info)
      void this.offerDownload(info)
      return info
    } catch (error) {
      return this.fail(error, 'update-server-unreachable')
    }
  }

  /** One for other systems, or that failed here before, is nothing new. */
  private async isWanted({ version, files }: AnnouncedRelease): Promise<boolean> {
    const isForUs = isNewer(version, this.installed.version) && SYSTEM in files
    return isForUs && version !== (await readFailedVersion(installRoot()))
  }

  /** Also for one that was put off. */
  private offerReady(info: UpdateInfo): void {
    this.push('onUpdateDownloaded', info)
    void this.offerInstallation()
  }

  private async offerDownload({ version, releaseNotes }: UpdateInfo): Promise<void> {
    const isLate = hasOpenScreens()
    await waitForEndOfProjection()
    // Somebody may have begun with it during the service.
    if (isLate && (this.download || version === (await readReadyVersion(installRoot())))) return
    const { response } = await dialog.showMessageBox(this.mainWindow, {
      type: 'info',
      title: '发现新版本',
      message: `发现新版本 ${version}，是否立即下载？`,
      detail: releaseNotes ?? '',
      buttons: ['立即下载', '稍后再说'],
      defaultId: 0,
      cancelId: 1,
    })
    // What goes wrong has been told to the window.
    if (response === 0) await this.downloadUpdate().catch(() => {})
  }

  /** Fetches the found update, checks it and lays it ready. Asked twice, there is still one download. */
  downloadUpdate(): Promise<void> {
    this.download ??= this.fetchUpdate()
      .catch((error) => this.fail(error, 'update-damaged'))
      .finally(() => {
        this.download = undefined
      })
    return this.download
  }

  private async fetchUpdate(): Promise<void> {
    const file = this.found?.files[SYSTEM]
    if (!this.found || !file) throw new KnownFailure(say('no-update'))
    const { version, releaseDate, releaseNotes } = this.found
    const folder = join(app.getPath('userData'), 'updates')
    const archive = join(folder, file.path)
    try {
      await this.transfer(`update-${version}`, file, archive)
      await waitForEndOfProjection()
      await installVersion(installRoot(), version, archive)
    } catch (error) {
      throw await explainFullDisk(error, [folder])
    } finally {
      // Also what earlier tries have left.
      await rm(folder, { recursive: true, force: true })
    }
    console.info('更新下载完成:', version)
    this.offerReady({ version, releaseDate, releaseNotes })
  }

  private async transfer(id: string, file: AnnouncedFile, archive: string): Promise<void> {
    const began = Date.now()
    const tell = (progress: DownloadProgress) => {
      if (progress.taskId !== id) return
      const seconds = Math.max((Date.now() - began) / 1000, 0.001)
      this.push('onDownloadProgress', {
        percent: progress.progress,
        bytesPerSecond: progress.bytesDownloaded / seconds,
        transferred: progress.bytesDownloaded,
        total: progress.totalBytes,
      })
    }
    downloadManager.on('progress', tell)
    try {
      downloadManager.enqueue({
        id,
        url: `${this.installed.feed}/${file.path}`,
        destPath: archive,
        expectedChecksum: file.sha256,
        expectedSize: file.size,
      })
      await downloadManager.waitForTask(id)
    } finally {
      downloadManager.off('progress', tell)
    }
  }

  private async offerInstallation(): Promise<void> {
    await waitForEndOfProjection()
    const { response } = await dialog.showMessageBox(this.mainWindow, {
      type: 'info',
      title: '更新已就绪',
      message: '新版本已下载完成，是否立即安装并重启应用？',
      buttons: ['立即安装', '稍后安装'],
      defaultId: 0,
      cancelId: 1,
    })
    if (response === 0) await this.quitAndInstall().catch(() => {})
  }

  /** The new version lies ready; whichever start comes next takes it. */
  async quitAndInstall(): Promise<void> {
    if (hasOpenScreens()) {
      this.tellFailure(say('update-after-service'))
      return
    }
    try {
      // On a full disk the launcher would start this version again, without a word.
      const version = await readReadyVersion(installRoot())
      if (version) await markReady(installRoot(), version)
    } catch (error) {
      this.fail(error, 'update-damaged')
    }
    app.on('will-quit', () => {
      const waitAndStart = 'while kill -0 "$0" 2>/dev/null; do sleep 0.2; done; exec "$1"'
      const launcher = join(installRoot(), 'selvane')
      spawn('sh', ['-c', waitAndStart, String(process.pid), launcher], {
        detached: true,
        stdio: 'ignore',
      }).unref()
    })
    app.quit()
  }
}

let updater: UpdaterService | undefined

/** Nothing in a copy that runs from its sources. */
export const getUpdater = () => updater

/** For an installed copy, once its editor window is made. */
export function startUpdater(mainWindow: BrowserWindow): void {
  try {
    updater = new UpdaterService(mainWindow)
  } catch (error) {
    // A copy that has lost its papers still shows the service.
    console.error('Updates are not available:', error)
    return
  }
  mainWindow.once('ready-to-show', () => {
    setTimeout(() => void beginUpdates(), FIRST_CHECK_DELAY_MS).unref()
  })
  setTimeout(() => void leaveWhatDoesNotStart(), LONGEST_START_MS).unref()
  keepWayBack(installRoot(), runningVersion()).catch((error) =>
    console.error('The version before could not be kept:', error),
  )
}

async function beginUpdates(): Promise<void> {
  await updater
    ?.tellTakenBack()
    .catch((error) => console.error('What became of the update could not be told:', error))
  await updater?.checkForUpdates().catch(() => {})
}

let isEditorThere = false

/** An empty window and one that hangs say nothing: only a page that is drawn can tell that this version works. */
export function confirmStart(): void {
  isEditorThere = true
  if (!updater) return
  confirmVersion(installRoot(), runningVersion()).catch((error) =>
    console.error('The running version could not be confirmed:', error),
  )
}

/** The launcher starts the version before it at once. */
async function leaveWhatDoesNotStart(): Promise<void> {
  if (isEditorThere || !(await isOnTrial(installRoot(), runningVersion()))) return
  console.error('The new version did not come up: back to the one before')
  app.exit(1)
}
