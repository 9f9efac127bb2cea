import type { Refused, Said } from '../say'
import type {
  BackgroundConfig,
  HorizontalAlign,
  LayoutStyle,
  TextStyle,
  TransitionStyle,
  VerticalAlign,
} from './style'

export type ResourceType = 'image' | 'video'

/** A background of the library, whatever its source. Absent fields are missing, never null. */
export interface BackgroundResource {
  readonly id: string
  readonly packageId: string
  readonly filename: string
  readonly type: ResourceType
  /** empty while a cloud background isn't downloaded */
  readonly localPath: string
  readonly thumbnailPath?: string
  readonly mimeType?: string
  readonly size?: number
  readonly checksum?: string
  readonly season?: string
  readonly purpose?: string
  readonly tags?: readonly string[]
  readonly width?: number
  readonly height?: number
  /** seconds */
  readonly duration?: number
  readonly metadata?: ResourceMetadata
  /** ms since 1970 */
  readonly createdAt: number
  readonly updatedAt: number
  readonly isFavorite: boolean
  readonly isUserResource: boolean
  readonly source: 'builtin' | 'user' | 'cloud'
  readonly canEditMetadata?: boolean
  readonly canResetMetadata?: boolean
  readonly hasMetadataOverride?: boolean
  /** the rest is known of cloud backgrounds only */
  readonly downloadStatus?: CloudDownloadStatus
  readonly downloadUrl?: string
  readonly spaceId?: string
  readonly stylePresets?: readonly StylePreset[]
}

/** What an import answers; the rest is known when the library is listed again. */
export type ImportedBackground = Omit<BackgroundResource, 'isFavorite' | 'source'>

/** What is known of a background and how text reads best on it. */
export interface ResourceMetadata {
  readonly nameZh: string
  readonly nameEn: string
  readonly keywordsZh: readonly string[]
  readonly keywordsEn: readonly string[]
  readonly textColors: readonly ResourceTextColor[]
  readonly overlayConfig: ResourceOverlay
  readonly contentArea: ResourceContentArea
  /** 1 to 10 */
  readonly overallScore: number
  readonly usageNotes: string
  readonly metadataSource: MetadataSource
  readonly season?: string
  readonly purpose?: string
  readonly recommendedGlass?: RecommendedGlass
  readonly recommendedTextStyle?: RecommendedTextStyle
}

export type MetadataSource = 'none' | 'manual' | 'imported' | 'ai'

export interface ResourceTextColor {
  readonly hex: string
  readonly label: string
  readonly chineseLabel: string
}

export interface ResourceOverlay {
  readonly recommended: boolean
  /** #RRGGBB */
  readonly color: string
  /** 0 to 1 */
  readonly opacity: number
  /** negative darkens */
  readonly brightnessAdjust: number
  /** px */
  readonly blurRecommend?: number
  readonly reasoning?: string
}

export interface ResourceContentArea {
  /** percentages, such as "10%" */
  readonly safeZone: {
    readonly top: string
    readonly right: string
    readonly bottom: string
    readonly left: string
  }
  readonly recommendedPlacement: string
  readonly reasoning?: string
}

export interface RecommendedGlass {
  readonly recommended: boolean
  readonly blur: number
  readonly opacity: number
  readonly color: string
  readonly borderRadius: number
  readonly marginTop: number
  readonly marginRight: number
  readonly marginBottom: number
  readonly marginLeft: number
}

export interface RecommendedTextStyle {
  readonly fontFamily: string
  readonly fontSize: number
  readonly horizontalAlign: HorizontalAlign
  readonly verticalAlign: VerticalAlign
  readonly shadow: { readonly enabled: boolean; readonly color: string; readonly blur: number }
  readonly stroke: { readonly enabled: boolean; readonly color: string; readonly width: number }
}

export interface BackgroundFilter {
  readonly type?: ResourceType
  readonly userOnly?: boolean
  readonly builtinOnly?: boolean
  readonly favoritesOnly?: boolean
  readonly keyword?: string
  readonly season?: string
  readonly purpose?: string
  readonly minScore?: number
}

export type BackgroundSort =
  'favorite-desc' | 'score-desc' | 'score-asc' | 'name-asc' | 'name-desc' | 'recent' | 'oldest'

export interface BackgroundImportProgress extends Said {
  readonly stage: 'start' | 'copy' | 'analyze' | 'thumbnail' | 'done'
  readonly percent: number
}

export type BackgroundAnalysisResult =
  { readonly success: true; readonly metadata: ResourceMetadata } | ({ readonly success: false } & Refused)

/** A style that the editors of a published background found right for it at one canvas size. */
export interface StylePreset {
  readonly id: string
  readonly name: string
  readonly description?: string
  readonly isDefault: boolean
  readonly canvasWidth: number
  readonly canvasHeight: number
  readonly styleConfig: StylePresetConfig
}

export interface StylePresetConfig {
  readonly background?: Omit<BackgroundConfig, 'type' | 'path' | 'resourceId' | 'cloudRef'>
  readonly text?: Partial<TextStyle>
  readonly layout?: Partial<LayoutStyle>
  readonly transition?: Partial<TransitionStyle>
}

/** A preset as the platform takes it, in the platform's field names. */
export interface StylePresetDraft {
  readonly name: string
  readonly description?: string
  readonly is_default: boolean
  readonly canvas_width: number
  readonly canvas_height: number
  readonly style_config: StylePresetConfig
}

/** What finds a preset again when the platform has given it another id. */
export type StylePresetKey = Partial<
  Pick<StylePreset, 'id' | 'name' | 'canvasWidth' | 'canvasHeight' | 'isDefault'>
>

export type CloudDownloadStatus = 'available' | 'downloading' | 'downloaded' | 'error'

export type CloudResourceType =
  'background-image' | 'background-video' | 'bible' | 'user-background-image' | 'user-background-video'

/** One entry of the local copy of the cloud catalogue. */
export interface CloudResource {
  readonly id: string
  readonly resourceType: CloudResourceType
  readonly filename: string
  readonly downloadUrl: string
  readonly checksum: string | null
  readonly size: number | null
  readonly localPath: string | null
  readonly downloadStatus: CloudDownloadStatus
  readonly metadataJson: string | null
  readonly userMetadataJson: string | null
  readonly userMetadataSource: string | null
  readonly userMetadataUpdatedAt: number | null
  readonly stylePresetsJson: string | null
  readonly catalogVersion: number | null
  /** set for the backgrounds of a space */
  readonly spaceId: string | null
  readonly createdAt: number
  readonly updatedAt: number
}

export interface DownloadProgress {
  /** the catalogue id, or that id followed by "-thumbnail" for a video's thumbnail */
  readonly taskId: string
  readonly status: 'pending' | 'downloading' | 'verifying' | 'done' | 'error' | 'cancelled'
  /** percent */
  readonly progress: number
  readonly bytesDownloaded: number
  readonly totalBytes: number
  readonly error?: string
}

export interface ResourceSyncResult {
  readonly backgroundsUpdated: boolean
  readonly bibleUpdated: boolean
  /** the published backgrounds couldn't be asked for, so nobody knows whether there is anything new */
  readonly backgroundsFailed?: boolean
}

export interface SpaceSyncResult {
  /** entries received */
  readonly updated: number
  /** the platform refused */
  readonly failed?: boolean
}

export interface UploadedBackground {
  readonly id: string
  readonly downloadUrl: string
  readonly resourceType: 'user-background-image' | 'user-background-video'
}
