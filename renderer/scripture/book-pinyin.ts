/** The books in their order, by the first letters of their Chinese names' syllables. */
const initials = `
  csj caejj lwj msj smj ysyj ssj ldj smejs smejx lwjs lwjx ldzs ldzx yslj nxmj ystj
  ybj sp zy cds yg
  ysys ylms ylmag yxjs dyls
  hxas yes amss abdys yns mjs nhs hbgs xfys hgs sjlys mljs
  mtfy mkfy ljfy yhfy stxz
  lms gldqs gldhs jlts yfss flbs glxs tslnjqs tslnjhs tmtqs tmths tds flms
  xbls ygs bdqs bdhs yhys yhes yhss yds qsl`

/** By book number. */
export const BOOK_PINYIN: Readonly<Record<number, string | undefined>> = Object.fromEntries(
  initials
    .trim()
    .split(/\s+/)
    .map((letters, index) => [index + 1, letters]),
)
