/** Removed one after another, so their order matters. */
const PROVINCE_ENDINGS = [
  /省$/,
  /市$/,
  /维吾尔自治区$/,
  /壮族自治区$/,
  /回族自治区$/,
  /自治区$/,
  /特别行政区$/,
]

/** Removes the official suffix: "广东省" becomes "广东". */
export function normalizeProvinceName(name?: string | null): string {
  return PROVINCE_ENDINGS.reduce((rest, ending) => rest.replace(ending, ''), name ?? '').trim()
}

export function normalizeCityName(name?: string | null): string {
  return (name ?? '').replace(/市$/, '').trim()
}
