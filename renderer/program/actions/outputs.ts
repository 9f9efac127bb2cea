import type { ProjectionProfile, SlideOverride, StyleOverrides } from '../../../bridge/records/program'
import type { PartialSlideStyle, StylePart } from '../../../bridge/records/style'
import { getCanvasSize } from '../canvas'
import { changeSlide, moveInList } from '../items'
import { amend, withoutMissing } from '../plain-data'
import {
  changeProfile,
  clearSlideOverride,
  copyProfile,
  fitOwnStyles,
  getSlideOverride,
  replaceStyleOverrides,
  resetOverrideByPanel,
  resetProfileParts,
  resetSlideOverrideParts,
  setSectionOverride,
  setSlideOverride,
} from '../profiles'
import { generateId } from '../records'
import type { Access } from '../state'

/** The outputs beside the built-in one: their canvas, their looks and the displays they open on. */
export const createOutputActions = ({ get, change, edit }: Access) => {
  const editProfile = (id: string, update: (profile: ProjectionProfile) => ProjectionProfile) =>
    edit(({ profiles }) => ({ profiles: changeProfile(profiles, id, update) }))

  const findOverride = (outputId: string, slideId: string) =>
    getSlideOverride(
      get().profiles.find((profile) => profile.id === outputId),
      slideId,
    )

  return {
    /** `displayId`: where it is to open */
    addProfile(profile: Omit<ProjectionProfile, 'id'>, displayId?: number): void {
      const id = generateId()
      edit(({ profiles, displayAssignments }) => ({
        profiles: [...profiles, { ...profile, id }],
        ...(displayId !== undefined && { displayAssignments: { ...displayAssignments, [id]: displayId } }),
      }))
    },

    removeProfile(id: string): void {
      edit(({ profiles, activeProfileId }) => ({
        profiles: profiles.filter((profile) => profile.id !== id),
        activeProfileId: activeProfileId === id ? null : activeProfileId,
      }))
    },

    updateProfile(id: string, fields: Partial<Omit<ProjectionProfile, 'id'>>): void {
      editProfile(id, (profile) => fitOwnStyles(amend(profile, { ...fields, id }), getCanvasSize(profile)))
    },

    reorderProfiles(fromIndex: number, toIndex: number): void {
      edit(({ profiles }) =>
        fromIndex in profiles && toIndex in profiles
          ? { profiles: moveInList(profiles, fromIndex, toIndex) }
          : {},
      )
    },

    duplicateProfile(id: string): void {
      edit(({ profiles }) => {
        const index = profiles.findIndex((profile) => profile.id === id)
        if (index < 0) return undefined
        return { profiles: profiles.toSpliced(index + 1, 0, copyProfile(profiles[index])) }
      })
    },

    setActiveProfile: (activeProfileId: string | null): void => change(() => ({ activeProfileId })),

    updateProfileStyleOverrides(id: string, overrides?: StyleOverrides | null): void {
      editProfile(id, (profile) => replaceStyleOverrides(profile, overrides ?? undefined))
    },

    clearProfileStyleOverrides(id: string): void {
      editProfile(id, (profile) =>
        replaceStyleOverrides(profile, { slideOverrides: profile.styleOverrides?.slideOverrides }),
      )
    },

    clearAllProfileOverrides(id: string): void {
      editProfile(id, (profile) => replaceStyleOverrides(profile))
    },

    resetProfileStyleParts(id: string, parts: readonly StylePart[]): void {
      editProfile(id, (profile) => resetProfileParts(profile, parts))
    },

    setProfileSlideOverride(id: string, slideId: string, override?: SlideOverride | null): void {
      editProfile(id, (profile) => setSlideOverride(profile, slideId, override ?? undefined))
    },

    /** Takes away all that an output has for an item, the styles of its sections included. */
    clearProfileSlideOverride(id: string, slideId: string): void {
      editProfile(id, (profile) => clearSlideOverride(profile, slideId))
    },

    hasProfileSlideOverride: (id: string, slideId: string): boolean =>
      findOverride(id, slideId) !== undefined,

    resetProfileSlideStyleParts(id: string, slideId: string, parts: readonly StylePart[]): void {
      editProfile(id, (profile) => resetSlideOverrideParts(profile, slideId, parts))
    },

    setProfileSectionOverride(
      id: string,
      slideId: string,
      index: number,
      style?: PartialSlideStyle | null,
    ): void {
      editProfile(id, (profile) => setSectionOverride(profile, slideId, index, style ?? undefined))
    },

    /** Resets parts of the item's own style, which all outputs share. */
    resetSlideStyleParts(slideId: string, parts: readonly StylePart[]): void {
      edit(({ program }) => ({
        program: changeSlide(program, slideId, (slide) =>
          slide.style ? withoutMissing({ ...slide, style: resetOverrideByPanel(slide.style, parts) }) : slide,
        ),
      }))
    },

    updateDisplayAssignment(outputId: string, displayId: number | null): void {
      edit(({ displayAssignments }) => ({
        displayAssignments: withoutMissing<Readonly<Record<string, number>>>({
          ...displayAssignments,
          [outputId]: (displayId ?? undefined) as number,
        }),
      }))
    },
  }
}
