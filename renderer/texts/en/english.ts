/**
 * The texts that stand in Chinese. English says "2 songs" but "1 song": beside a text with a count stands the one for a
 * single thing, under the same name with "_one".
 */
export type English<Texts> = {
  readonly [Key in keyof Texts]: Texts[Key] extends string ? string : English<Texts[Key]>
} & {
  readonly [Key in keyof Texts & string as Texts[Key] extends string ? `${Key}_one` : never]?: string
}
