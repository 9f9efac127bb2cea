/** The UI kit's pop-ups begin here. */
export const POPUP_LEVEL = 10_100

/** Above the kit's dialogs; what opens inside the settings lies above them again. */
export const SETTINGS_LEVEL = 10_300
