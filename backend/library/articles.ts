/*
 * Writes the sample articles into the article table, with their HTML put together here. The
 * article on goods reads its offers from the deal and goods tables, so the shelves must be stocked
 * before writeArticles runs. All articles are built before the first one is inserted. Nothing
 * looks for earlier rows: a second run would add the articles again.
 */
import { SHOP_TAG } from '../community/tags'
import type { Context } from '../core/context'
import { localDay } from '../core/dates'

const SOURCE = '丰栏管家'
/**
 * Texts go in as they stand, so a < in one would be read as markup.
 */
const paragraphs = (...texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')
const picture = (name: string) => `<p><img src="drawn:${name}" alt="${name}"></p>`

/**
 * A row of the query in writeArticles, whose column aliases must match these names. begins_at is
 * in milliseconds, as it is compared with ctx.now().
 */
interface Offer {
  product: string
  name: string
  begins_at: number
}
/** The article's page adds what the goods cost now, and how long until they are sold. */
const box = ({ product, name, begins_at }: Offer, now: number) =>
  `<div class="qxmall" data-sn="${product}"><div id="qxmall_good_${product}" data-begin="${begins_at}">` +
  `<img class="good_img" src="drawn:${name}" alt=""><h3 class="good_name">${name}</h3>` +
  '<p><b class="good_price"></b> <s class="good_marketPrice"></s></p>' +
  (begins_at > now
    ? `<p class="good-begin">${localDay(begins_at)}开始 <span class="good-begin-day"></span>` +
      '<span class="good-begin-hours"></span><span class="good-begin-minutes"></span>' +
      '<span class="good-begin-seconds"></span></p>'
    : '') +
  '</div></div>'

interface Article {
  title: string
  summary: string
  tags: string[]
  /**
   * Turned into a moment at insertion: 12 gives now less 12 × 86,400,000 ms, so the articles keep
   * their order of age whenever the file is filled.
   */
  daysAgo: number
  html: string
}

export function writeArticles(ctx: Context) {
  // Looks goods up by the W number, not by the S number they are listed under. The inner join
  // yields no row for goods without a deal, and box would then throw on undefined.
  const offerOf = ctx.db.prepare<[string], Offer>(
    `select wms_sku product, goods.name, begins_at from deal join goods on goods.id = goods_id
     where goods.wms_sku = ?`,
  )
  // box decides on the countdown once, here, and the result is stored. W3004 begins 365 days after
  // stocking and gets one; W1003 began 60 days before and gets none.
  const articles: Article[] = [
    {
      title: '每天三分钟，把猪场记录记全',
      summary: '配种、产仔、断奶当天记，待办就会自己排好。',
      tags: [],
      daysAgo: 12,
      html:
        paragraphs(
          '记录越及时，提醒越准。每天巡栏以后，打开“待办”，从上往下逐头确认，当天的工作就都记好了。',
          '配种后系统会算出孕检和产仔的日子；产仔后会提醒断奶；断奶后会提醒再次配种。',
        ) +
        picture('每日记录') +
        paragraphs('漏记的也可以补：在对应的记录页里选择实际日期即可。'),
    },
    {
      title: '耳标怎么编，查起来才快',
      summary: '一头猪一个号，号里带批次，找猪不用翻本子。',
      tags: [],
      daysAgo: 6,
      html: paragraphs(
        '耳标号在场内不能重复。建议用“年份＋流水号”，例如 26001、26002。',
        '猪离场以后，号码可以再用，但最好隔一年，免得和旧记录混淆。',
        '号码打错了，可以在母猪档案里改，历史记录会跟着新号码走。',
      ),
    },
    {
      title: '看懂繁殖周期里的几个日子',
      summary: '妊娠天数、哺乳天数和空怀天数分别管什么。',
      tags: ['1070001'],
      daysAgo: 3,
      html: paragraphs(
        '在“猪场信息”里可以设置本场的周期天数。系统按这些天数安排待办，并标出超期的母猪。',
        '哺乳天数决定哪天提醒断奶；断奶后配种天数决定哪天提醒查情和配种。',
        '具体天数请和本场兽医商量后再改。',
      ),
    },
    {
      title: '示例商品：本月随单有礼',
      summary: '示例商店的两款满赠商品。',
      tags: [SHOP_TAG],
      daysAgo: 1,
      html:
        paragraphs('以下是示例商品，不会发货，也不会扣款。') +
        ['W1003', 'W3004'].map(product => box(offerOf.get(product)!, ctx.now())).join(''),
    },
  ]
  const add = ctx.db.prepare(
    `insert into article (title, source, summary, pictures, cover, tags, html, at)
     values (@title, @source, @summary, @pictures, @cover, @tags, @html, @at)`,
  )
  // Cover and the single picture share one name made from the title, so a new title also changes
  // the picture asked for.
  for (const { title, summary, tags, daysAgo, html } of articles)
    add.run({
      title,
      summary,
      html,
      source: SOURCE,
      pictures: JSON.stringify([`${title}.svg`]),
      cover: `${title}.svg`,
      tags: JSON.stringify(tags),
      at: ctx.now() - daysAgo * 86_400_000,
    })
}
