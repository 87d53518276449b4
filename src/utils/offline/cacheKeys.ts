/** What this device keeps only to be faster, or to show without a network. The keys of the lists and texts begin so. */
export const CACHE_KEYS = {
  offlineLists: 'bz_offline_cache_',
  legalTexts: 'legal_doc_v1_',
  location: 'location_cache_v1',
  verification: 'renzheng_status_cache',
}
