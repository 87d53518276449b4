/**
 * An activity as its organiser saves it, under the names that are sent. App and server name every field, and the compiler
 * finds whoever forgets a new one. An older app doesn't know that: what is kept in `data` stays when it isn't sent.
 */
export interface ActivityForm {
  /** One of `ACTIVITY_STATE`. */
  statusId: number
  title: string
  /** HTML. */
  content: string
  /** Keys joined by ";". */
  imgs: string
  categoryId: number
  tagNames: string
  /** "2026-05-03 14:00", like the others. */
  startTime: string
  endTime: string
  deadline: string
  location: string
  locationName: string
  locationLat: number | undefined
  locationLng: number | undefined
  exhibitionId: number
  maxPeople: number
  /** 1: for `feeAmount` yuan a person. */
  feeType: number
  feeAmount: number
}
