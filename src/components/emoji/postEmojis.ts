/** The emoji of the forms in which one writes a post. */
export const postEmojis = [
  '😀 😃 😄 😁 😅 😂 🤣 😊 😇 🙂 😉 😌 😍 🥰 😘 😗 😋 😛 😜 🤪',
  '😎 🤩 🥳 😏 😒 😞 😔 😟 😢 😭 😤 😡 🤬 😈 👿 💀 ☠️ 💩 🤡 👹',
  '👍 👎 👏 🙌 🤝 💪 ✌️ 🤞 👌 🤙 ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 💔 💖',
  '🔥 ⭐ 🌟 ✨ 💥 💫 🎉 🎊 🎈 🎂 🍰 ☕ 🍵 🍺 🍻 🥂 🍷 🥤 🧋 🎵',
].flatMap((row) => row.split(' '))
