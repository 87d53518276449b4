/** Maximum lengths of texts, and numbers of pictures, mentions and stars, in the app's fields and on the server. */
export const TEXT_LIMITS = {
  comment: { text: 200, pictures: 9, mentions: 10 },
  review: { text: 200, pictures: 3, stars: 5 },
  group: { intro: 500, announcement: 500 },
  report: { text: 500 },
  post: { pictures: 9 },
  /** An English title can have `typedInEnglish` characters if typed, and `inEnglish` if filled in automatically. */
  title: { post: 20, question: 50, activity: 20, exhibition: 40, typedInEnglish: 200, inEnglish: 1000 },
  profile: { nickname: 20, bio: 100, company: 20 },
}
