import { shortenTimes } from '../../../../common/clock.ts';
import { language } from './language';

interface DateWords {
  months: string;
  /** The names in one text, starting with Sunday. */
  weekdays: string;
  /** The singular and plural of each unit. */
  units: Record<TimeUnit, [one: string, several: string]>;
  ago: string;
}

export type TimeUnit = 'year' | 'month' | 'week' | 'day' | 'hour' | 'minute' | 'second';

const withSamePlural = (name: string): [string, string] => [name, name];

/** Words for the languages that the browsers of most phones don't know. */
const customDateWords: Record<string, DateWords> = {
  ne: {
    months: 'जनवरी फेब्रुअरी मार्च अप्रिल मे जुन जुलाई अगस्ट सेप्टेम्बर अक्टोबर नोभेम्बर डिसेम्बर',
    weekdays: 'आइतबार सोमबार मङ्गलबार बुधबार बिहीबार शुक्रबार शनिबार',
    units: {
      year: withSamePlural('वर्ष'),
      month: withSamePlural('महिना'),
      week: withSamePlural('हप्ता'),
      day: withSamePlural('दिन'),
      hour: withSamePlural('घण्टा'),
      minute: withSamePlural('मिनेट'),
      second: withSamePlural('सेकेन्ड'),
    },
    ago: 'अघि',
  },
  or: {
    months: 'ଜାନୁଆରୀ ଫେବୃଆରୀ ମାର୍ଚ୍ଚ ଅପ୍ରେଲ ମଇ ଜୁନ ଜୁଲାଇ ଅଗଷ୍ଟ ସେପ୍ଟେମ୍ବର ଅକ୍ଟୋବର ନଭେମ୍ବର ଡିସେମ୍ବର',
    weekdays: 'ରବିବାର ସୋମବାର ମଙ୍ଗଳବାର ବୁଧବାର ଗୁରୁବାର ଶୁକ୍ରବାର ଶନିବାର',
    units: {
      year: withSamePlural('ବର୍ଷ'),
      month: withSamePlural('ମାସ'),
      week: withSamePlural('ସପ୍ତାହ'),
      day: withSamePlural('ଦିନ'),
      hour: withSamePlural('ଘଣ୍ଟା'),
      minute: withSamePlural('ମିନିଟ୍'),
      second: withSamePlural('ସେକେଣ୍ଡ'),
    },
    ago: 'ପୂର୍ବେ',
  },
  pa: {
    months: 'ਜਨਵਰੀ ਫ਼ਰਵਰੀ ਮਾਰਚ ਅਪ੍ਰੈਲ ਮਈ ਜੂਨ ਜੁਲਾਈ ਅਗਸਤ ਸਤੰਬਰ ਅਕਤੂਬਰ ਨਵੰਬਰ ਦਸੰਬਰ',
    weekdays: 'ਐਤਵਾਰ ਸੋਮਵਾਰ ਮੰਗਲਵਾਰ ਬੁੱਧਵਾਰ ਵੀਰਵਾਰ ਸ਼ੁੱਕਰਵਾਰ ਸ਼ਨਿੱਚਰਵਾਰ',
    units: {
      year: withSamePlural('ਸਾਲ'),
      month: ['ਮਹੀਨਾ', 'ਮਹੀਨੇ'],
      week: ['ਹਫ਼ਤਾ', 'ਹਫ਼ਤੇ'],
      day: withSamePlural('ਦਿਨ'),
      hour: ['ਘੰਟਾ', 'ਘੰਟੇ'],
      minute: withSamePlural('ਮਿੰਟ'),
      second: withSamePlural('ਸਕਿੰਟ'),
    },
    ago: 'ਪਹਿਲਾਂ',
  },
  sd: {
    months: 'جنوري فيبروري مارچ اپريل مئي جون جولاءِ آگسٽ سيپٽمبر آڪٽوبر نومبر ڊسمبر',
    weekdays: 'آچر سومر اڱارو اربع خميس جمعو ڇنڇر',
    units: {
      year: withSamePlural('سال'),
      month: ['مهينو', 'مهينا'],
      week: ['هفتو', 'هفتا'],
      day: withSamePlural('ڏينهن'),
      hour: withSamePlural('ڪلاڪ'),
      minute: withSamePlural('منٽ'),
      second: withSamePlural('سيڪنڊ'),
    },
    ago: 'اڳ',
  },
  so: {
    months:
      'Jannaayo Febraayo Maarso Abriil May Juun Luulyo Ogosto Sebtembar Oktoobar Nofembar Desembar',
    weekdays: 'Axad Isniin Talaado Arbaco Khamiis Jimce Sabti',
    units: {
      year: ['sano', 'sano'],
      month: ['bil', 'bilood'],
      week: withSamePlural('toddobaad'),
      day: ['maalin', 'maalmood'],
      hour: ['saacad', 'saacadood'],
      minute: ['daqiiqo', 'daqiiqo'],
      second: withSamePlural('ilbiriqsi'),
    },
    ago: 'ka hor',
  },
};

/** Returns the locale of a language with the calendar and the digits of the store's documents. */
export const localeFor = (code: string): string => `${code}-u-ca-gregory-nu-latn`;

const formatCache = new Map<string, Intl.DateTimeFormat>();

function getDateFormat(code: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = code + JSON.stringify(options);
  const format =
    formatCache.get(key) ??
    new Intl.DateTimeFormat(localeFor(code), { ...options, timeZone: 'UTC' });
  formatCache.set(key, format);
  return format;
}

const dateNameCache = new Map<string, Map<string, string>>();

/** Returns the names of weekdays by their English names. For languages in `customDateWords`, also returns those of months. */
function getDateNames(code: string): Map<string, string> {
  const words = dateNameCache.get(code) ?? new Map<string, string>();
  if (words.size > 0) return words;
  const customWords = customDateWords[code];
  for (const length of ['long', 'short'] as const) {
    for (let dayIndex = 0; dayIndex < 7; dayIndex++) {
      // 1 January 2023 was a Sunday.
      const day = Date.UTC(2023, 0, 1 + dayIndex);
      const name =
        customWords?.weekdays.split(' ')[dayIndex] ??
        getDateFormat(code, { weekday: length }).format(day);
      words.set(getDateFormat('en', { weekday: length }).format(day), name);
    }
    for (const [monthIndex, name] of customWords?.months.split(' ').entries() ?? []) {
      words.set(getDateFormat('en', { month: length }).format(Date.UTC(2023, monthIndex)), name);
    }
  }
  dateNameCache.set(code, words);
  return words;
}

const unitsByAbbreviation: Partial<Record<string, TimeUnit>> = {
  month: 'month',
  day: 'day',
  hr: 'hour',
  min: 'minute',
};

function formatDuration(count: string, unit: TimeUnit): string {
  const unitNames = customDateWords[language()]?.units[unit];
  if (unitNames) return `${count} ${unitNames[Number(count) === 1 ? 0 : 1]}`;
  const format = { style: 'unit', unit, unitDisplay: 'long' } as const;
  return new Intl.NumberFormat(localeFor(language()), format).format(Number(count));
}

const englishMonths = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

/**
 * Changes dates from the forms that records have ("27-12-2026", "Mar 05, 2024", "March 08") to the app's order ("5 Mar 2024").
 */
const reorderDates = (text: string): string =>
  text
    .replace(
      /\b(\d\d)-(\d\d)-(\d{4})\b/g,
      (_, day, month, year) => `${Number(day)} ${englishMonths[month - 1]} ${year}`,
    )
    .replace(
      /\b([A-Z][a-z]+) (\d\d)\b(?:, (\d{4}))?/g,
      (_, month, day, year) => `${Number(day)} ${month}${year ? ` ${year}` : ''}`,
    );

const englishWeekdays = 'Sun Mon Tue Wed Thu Fri Sat'.split(' ');

const timePattern = String.raw`\d\d:\d\d\s[AP]M`;
const datePattern = String.raw`(?:(?:${englishWeekdays.join('|')})[a-z]*, )?\b\d\d?\s(?:${englishMonths.join('|')})[a-z]*`;
const dateOrTimePattern = new RegExp(
  String.raw`${datePattern}(?:\s\d{4})?(?:, ${timePattern})?|${timePattern}`,
  'g',
);

/** Formats one date or time that `dateOrTimePattern` has found. Each language has its own order for the parts of a date. */
function translateFoundDate(text: string, code: string): string {
  const [, weekday, isLongDay] = /^([A-Z]..)([a-z]*), /.exec(text) ?? [];
  const [, day, month = 'Jan', isLong, year] =
    /\b(\d+)\s([A-Z]..)([a-z]*)(?:\s(\d{4}))?/.exec(text) ?? [];
  const [, hour, minute, amOrPm] = /(\d\d):(\d\d)\s([AP])M$/.exec(text) ?? [];
  // "4:30 PM", but "09:30" where the day has 24 hours.
  const isHalfDay = getDateFormat(code, { hour: 'numeric' }).resolvedOptions().hour12;
  const format = getDateFormat(code, {
    ...(weekday && { weekday: isLongDay ? 'long' : 'short' }),
    ...(day && { day: 'numeric', month: isLong ? 'long' : 'short' }),
    ...(year && { year: 'numeric' }),
    ...(hour && { hour: isHalfDay ? 'numeric' : '2-digit', minute: '2-digit' }),
  });
  const date = new Date(0);
  date.setUTCHours((Number(hour ?? 0) % 12) + (amOrPm === 'P' ? 12 : 0), Number(minute ?? 0));
  // Without a year, use any year in which this day falls on this weekday.
  const years = year ? [Number(year)] : Array.from({ length: 40 }, (_, count) => 2000 + count);
  for (const candidateYear of years) {
    date.setUTCFullYear(candidateYear, englishMonths.indexOf(month), Number(day ?? 1));
    const isThatDay = !weekday || englishWeekdays[date.getUTCDay()] === weekday;
    if (isThatDay && date.getUTCDate() === Number(day ?? 1)) break;
  }
  return format.format(date).replace(/(?<!,) /g, '\u00a0');
}

/**
 * Translates a text with dates, times or durations from English, as some records have it, to the app's language. Example: "19
 * Dec, 08:30 PM".
 */
export function translateDate(text: string): string {
  const code = language();
  // Non-breaking spaces keep "10:30 am" on one line.
  const reorderedText = reorderDates(text).replace(
    /(\d) (?=[A-Za-z])|([a-z]) (?=\d)/g,
    '$1$2\u00a0',
  );
  if (code === 'en') return shortenTimes(reorderedText);
  if (code in customDateWords) return translateWordByWord(shortenTimes(reorderedText));
  const foundDates = reorderedText.match(dateOrTimePattern) ?? [];
  return reorderedText
    .split(dateOrTimePattern)
    .map(
      (textBefore, index) =>
        translateWordByWord(textBefore) +
        (foundDates[index] ? translateFoundDate(foundDates[index], code) : ''),
    )
    .join('');
}

function translateWordByWord(text: string): string {
  const words = getDateNames(language());
  return text.replace(
    /([\d.]+)\s(month|day|hr|min)s?\b|[A-Za-z]+/g,
    (match, count = '', abbreviation = '') => {
      const unit = unitsByAbbreviation[abbreviation];
      return unit ? formatDuration(count, unit) : (words.get(match) ?? match);
    },
  );
}

/** Formats a part of a countdown, such as "2d" or "04h". Its length stays the same while it counts. */
export function formatShortDuration(count: number, unit: TimeUnit): string {
  const customWords = customDateWords[language()];
  if (customWords) return `${count} ${customWords.units[unit][count === 1 ? 0 : 1]}`;
  const minimumIntegerDigits = unit === 'day' ? 1 : 2;
  const format = { style: 'unit', unit, unitDisplay: 'narrow', minimumIntegerDigits } as const;
  return new Intl.NumberFormat(localeFor(language()), format).format(count);
}

/** Formats a past time in the app's language, such as "2 hours ago". */
export function formatTimeAgo(count: number, unit: TimeUnit): string {
  const customWords = customDateWords[language()];
  if (customWords)
    return `${count} ${customWords.units[unit][count === 1 ? 0 : 1]} ${customWords.ago}`;
  return new Intl.RelativeTimeFormat(localeFor(language())).format(-count, unit);
}
