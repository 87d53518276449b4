/** Emoji for posts. */
export const postEmojis = [
  '😀 😃 😄 😁 😅 😂 🤣 😊 😇 🙂 😉 😌 😍 🥰 😘 😗 😋 😛 😜 🤪',
  '😎 🤩 🥳 😏 😒 😞 😔 😟 😢 😭 😤 😡 🤬 😈 👿 💀 ☠️ 💩 🤡 👹',
  '👍 👎 👏 🙌 🤝 💪 ✌️ 🤞 👌 🤙 ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 💔 💖',
  '🔥 ⭐ 🌟 ✨ 💥 💫 🎉 🎊 🎈 🎂 🍰 ☕ 🍵 🍺 🍻 🥂 🍷 🥤 🧋 🎵',
].flatMap((row) => row.split(' '))
