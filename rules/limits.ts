/** How much is taken of what users write: their fields hold it, and the server sees to it. */
export const LIMITS = {
  comment: { text: 200, pictures: 9, mentions: 50 },
  review: { text: 200, pictures: 3, stars: 5 },
  group: { intro: 500, announcement: 500 },
  report: { text: 500 },
}
