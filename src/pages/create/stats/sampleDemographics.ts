/*
 * Holds fixed figures for charts of an audience by gender, age, city, interest and activity.
 * GENDER_ARCS is computed from GENDERS and relies on there being two entries: the arcs run from 0
 * to 198 and from 198 to 360 degrees. The sizes and arcs of the other charts are written out by
 * hand, so a changed share doesn't move them.
 */
import type { Arc } from './DonutChart.vue'

// Sample data, because the server doesn't collect demographics yet. Positions and sizes are in rpx.

export const GENDERS = [
  { share: 55, label: '男性', color: '#0052ff', ink: '#0052ff' },
  { share: 45, label: '女性', color: '#ff108f', ink: '#d8007a' },
]

/** 1 % is 3.6 degrees. */
export const GENDER_ARCS: Arc[] = GENDERS.map(({ share, color }, i) => ({
  from: i * GENDERS[0].share * 3.6,
  length: share * 3.6,
  color,
}))

export const AGE_TICKS = ['60%', '50%', '40%', '30%', '20%', '10%', '0']

/**
 * The heights are lengths, not percentages. isPeak belongs to the tallest bar and has to move if
 * another one outgrows it.
 */
export const AGES = [
  { label: '1-23', left: 0, width: 54, height: 90 },
  { label: '24-30', left: 106, width: 68, height: 186 },
  { label: '31-40', left: 226, width: 68, height: 142 },
  { label: '41-50', left: 346, width: 68, height: 252, isPeak: true },
  { label: '50+', left: 466, width: 42, height: 74 },
]

/**
 * Sorted by share. The widths shrink with the rank but aren't proportional: 8 % has 438, 4 % has
 * 254, and the two cities with 2 % differ.
 */
export const CITIES = [
  { name: '武汉', share: 8, width: 438 },
  { name: '成都', share: 7, width: 388 },
  { name: '杭州', share: 5, width: 306 },
  { name: '广州', share: 4, width: 254 },
  { name: '深圳', share: 2, width: 218 },
  { name: '上海', share: 2, width: 186 },
  { name: '北京', share: 1, width: 136 },
]

/**
 * Each word is placed by hand, so a longer word or a larger size needs a look at its neighbours.
 * The line height is about 1.2 times the size, such as 38 for 32.
 */
export const INTERESTS = [
  {
    word: '矿业机械',
    left: 94,
    top: 128,
    size: 44,
    line: 52,
    color: 'rgba(255, 16, 143, 0.8)',
    isBold: true,
  },
  { word: '照明', left: 424, top: 142, size: 32, line: 38, color: '#646f7e', isBold: true },
  { word: '新能源', left: 246, top: 186, size: 64, line: 76, color: '#0052ff', isBold: true },
  { word: '电力', left: 68, top: 248, size: 32, line: 38, color: '#06081b', isBold: true },
  { word: '冶金', left: 198, top: 268, size: 44, line: 52, color: '#00bf66', isBold: true },
  { word: '新媒体', left: 424, top: 284, size: 36, line: 42, color: '#feab24', isBold: false },
  { word: '线缆', left: 124, top: 340, size: 32, line: 38, color: '#06081b', isBold: true },
]

export const ACTIVITY = [
  { share: 63, label: '重度' },
  { share: 31, label: '中度' },
  { share: 4, label: '轻度' },
  { share: 3, label: '低活跃度' },
]

/**
 * These arcs overlap: the first is a full ring, and two others start at 90 degrees, so their order
 * matters where they are drawn one over the other.
 */
export const ACTIVITY_ARCS: Arc[] = [
  { from: 0, length: 360, color: 'rgba(0, 82, 255, 0.1)' },
  { from: 90, length: 46.4, color: 'rgba(0, 82, 255, 0.2)' },
  { from: 0, length: 90, color: '#0052ff' },
  { from: 90, length: 27, color: 'rgba(255, 16, 143, 0.8)' },
]
