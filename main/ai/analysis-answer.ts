/*
 * Turns the text a model has sent about a picture into complete metadata. The text is unwrapped
 * and parsed once, then each field is read on its own, so that a missing or mistyped one takes a
 * standard value without spoiling its neighbours. Text that JSON.parse rejects is not mended: the
 * error goes to the caller.
 */
import type {
  ResourceContentArea,
  ResourceMetadata,
  ResourceOverlay,
  ResourceTextColor,
} from '../../bridge/records'
import { getDefaultTextColors } from '../resources/records'
import { unwrapJson } from './unwrap-json'

type Answer = Readonly<Record<string, unknown>>

/** What a model has said of a picture, completed where it has left something out. */
export function parseAIResponse(content: string): ResourceMetadata {
  // A bare null is valid JSON, and reading a field of it would throw. It counts as an answer with
  // every field missing.
  const answer: Answer = JSON.parse(unwrapJson(content)) ?? {}
  return {
    nameZh: text(answer.nameZh),
    nameEn: text(answer.nameEn),
    keywordsZh: list(answer.keywordsZh),
    keywordsEn: list(answer.keywordsEn),
    textColors: validateTextColors(answer.textColors),
    overlayConfig: validateOverlayConfig(answer.overlayConfig),
    contentArea: validateContentArea(answer.contentArea),
    overallScore: readScore(answer.overallScore),
    usageNotes: text(answer.usageNotes),
    metadataSource: 'ai',
  }
}

const text = (value: unknown) => (value ? String(value) : '')
const list = (value: unknown): string[] => (Array.isArray(value) ? value : [])
/**
 * Lists pass too, being objects, but have none of the named fields, so the standards apply.
 */
const record = (value: unknown): Answer | undefined =>
  typeof value === 'object' && value !== null ? (value as Answer) : undefined

/** "8 分" counts as 8. */
const readScore = (value: unknown) => Math.min(10, Math.max(1, Number.parseInt(String(value), 10) || 5))

/**
 * Colours are matched by place, so a list of another length is dropped whole. With the right
 * length each place is mended alone: { hex: 5, label: 'Title' } keeps its label and takes the
 * standard hex.
 */
function validateTextColors(value: unknown): ResourceTextColor[] {
  const standard = getDefaultTextColors()
  if (!Array.isArray(value) || value.length !== standard.length) return standard
  return standard.map((colour, place) => {
    const { hex, label, chineseLabel } = record(value[place]) ?? {}
    return {
      hex: typeof hex === 'string' ? hex : colour.hex,
      label: text(label) || colour.label,
      chineseLabel: text(chineseLabel) || colour.chineseLabel,
    }
  })
}

/**
 * An opacity of 1.7 becomes 1, while the string '0.5' is no number and gives 0.3. A recommended of
 * false survives, because its type is checked and not its truth.
 */
function validateOverlayConfig(value: unknown): ResourceOverlay {
  const { recommended, color, opacity, brightnessAdjust, reasoning } = record(value) ?? {}
  return {
    recommended: typeof recommended === 'boolean' ? recommended : true,
    color: typeof color === 'string' ? color : '#000000',
    opacity: typeof opacity === 'number' ? Math.min(1, Math.max(0, opacity)) : 0.3,
    brightnessAdjust: typeof brightnessAdjust === 'number' ? brightnessAdjust : 0,
    ...(typeof reasoning === 'string' && { reasoning }),
  }
}

function validateContentArea(value: unknown): ResourceContentArea {
  const { safeZone, recommendedPlacement, reasoning } = record(value) ?? {}
  const sides = record(safeZone) ?? {}
  // With only { top: '20%' } given, the zone is 20%, 10%, 15%, 10%.
  const side = (name: string, standard: string) => text(sides[name]) || standard
  return {
    safeZone: {
      top: side('top', '15%'),
      right: side('right', '10%'),
      bottom: side('bottom', '15%'),
      left: side('left', '10%'),
    },
    recommendedPlacement: typeof recommendedPlacement === 'string' ? recommendedPlacement : '',
    ...(typeof reasoning === 'string' && { reasoning }),
  }
}
