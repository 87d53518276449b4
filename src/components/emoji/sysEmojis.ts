/** The emoji of the app's own keyboard. */
export const sysEmojis = [
  ...'😀😃😄😁😅😂🤣😊😇🙂🙃😉😌😍🥰😘😗😙🥲😋😛😜🤪😝🤑🤗🤭🫢🫣🤫🤔🤐🤨😐😑😶🫡😏😒🙄😬🤥😌😔😪🤤😴😷🤒🤕🤢🤮🥵🥶🥴😵🤯🤠🥳🥸😎🤓🧐',
]
