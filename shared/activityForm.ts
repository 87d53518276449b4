/**
 * An activity as its organiser saves it. Every field is required, so that the compiler finds code that forgets a new
 * one. An older app may omit some: those stored in the column `data` then keep their value.
 */
export interface ActivityForm {
  /** One of `ACTIVITY_STATE`. */
  statusId: number
  title: string
  /** HTML. */
  content: string
  /** File keys joined by ";". */
  imgs: string
  categoryId: number
  tagNames: string
  /** Start, end and deadline are local times at the venue: "2026-05-03 14:00". */
  startTime: string
  endTime: string
  deadline: string
  location: string
  locationName: string
  locationLat: number | undefined
  locationLng: number | undefined
  exhibitionId: number
  maxPeople: number
  /** 1: costs `feeAmount` yuan per person, 0: free. */
  feeType: number
  feeAmount: number
}
