/** Example prompts for an empty conversation. Each asks for one kind of icon. */
export const AGENT_QUICK_PROMPTS: Readonly<Record<'en' | 'zh', readonly string[]>> = {
  en: [
    'A food delivery app icon with a friendly mascot',
    'A calendar icon that reminds without shouting',
    'A favicon for my photography website',
    'A minimalist icon for a note-taking app',
    'An icon for a tech start-up, clean and geometric',
    'A weather app icon with a little sun and cloud',
    'A cozy icon for a reading list app',
    'A bold icon for a fitness tracker',
    'A playful icon for a puzzle game',
    'A calm icon for a meditation app',
    'An icon for a budget app that feels trustworthy',
    'A pixel-art coin for my arcade game',
    'An icon for a music player with warm colors',
    'A travel app icon with a paper plane',
    'An icon for a plant care app',
    'A chat app icon that stands out on the home screen',
    'A favicon for a small bakery',
    'An icon for a language learning app',
    'A camera app icon in a retro style',
    'An icon for a developer tool with a dark background',
  ],
  zh: [
    '一个外卖应用图标，带可爱的吉祥物',
    '一个安静的日历提醒图标',
    '为我的摄影网站做一个网站图标',
    '一个极简风格的笔记应用图标',
    '一个科技感的公司图标，干净、几何化',
    '一个天气应用图标，有太阳和云朵',
    '一个温馨的阅读清单应用图标',
    '一个醒目的健身应用图标',
    '一个有趣的益智游戏图标',
    '一个宁静的冥想应用图标',
    '一个让人信赖的记账应用图标',
    '为我的街机游戏做一枚像素风金币',
    '一个暖色调的音乐播放器图标',
    '一个带纸飞机的旅行应用图标',
    '一个植物养护应用图标',
    '一个在主屏幕上引人注目的聊天应用图标',
    '为一家小面包店做一个网站图标',
    '一个语言学习应用图标',
    '一个复古风格的相机应用图标',
    '一个深色背景的开发者工具图标',
  ],
};

const SHOWN = 3;

/** Returns three random prompts, all equally likely. */
export function pickRandomPrompts(language: string): readonly string[] {
  const prompts = [...AGENT_QUICK_PROMPTS[language === 'zh' ? 'zh' : 'en']];
  for (let last = prompts.length - 1; last > 0; last--) {
    const randomIndex = Math.floor(Math.random() * (last + 1));
    [prompts[last], prompts[randomIndex]] = [prompts[randomIndex] ?? '', prompts[last] ?? ''];
  }
  return prompts.slice(0, SHOWN);
}
