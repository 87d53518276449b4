/** Default emoji of `EmojiPanel`. */
export const sysEmojis = [
  ...'😀😃😄😁😅😂🤣😊😇🙂🙃😉😌😍🥰😘😗😙🥲😋😛😜🤪😝🤑🤗🤭🫢🫣🤫🤔🤐🤨😐😑😶🫡😏😒🙄😬🤥😌😔😪🤤😴😷🤒🤕🤢🤮🥵🥶🥴😵🤯🤠🥳🥸😎🤓🧐',
]
