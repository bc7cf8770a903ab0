type KeyOfAny<Union> = Union extends unknown ? keyof Union : never;
/** Lets a field be read on every form of a union; forms without it give nothing. */
export type ReadableUnion<Union, Keys extends PropertyKey = KeyOfAny<Union>> = Union extends unknown
  ? Union & { [Key in Exclude<Keys, keyof Union>]?: undefined }
  : never;
