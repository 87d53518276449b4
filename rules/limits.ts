/** How much is taken of what users write: their fields hold it, and the server sees to it. */
export const LIMITS = {
  comment: { text: 200, pictures: 9, mentions: 50 },
  review: { text: 200, pictures: 3, stars: 5 },
  group: { intro: 500, announcement: 500 },
  report: { text: 500 },
  post: { pictures: 9 },
  title: { post: 20, question: 50, exhibition: 40, inEnglish: 1000 },
}
