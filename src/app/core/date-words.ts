import { language } from './language';

interface OwnWords {
  months: string;
  /** From Sunday on. */
  weekdays: string;
  /** A unit's name for one and for several. */
  units: Record<Unit, [one: string, several: string]>;
  ago: string;
}

export type Unit = 'year' | 'month' | 'week' | 'day' | 'hour' | 'minute' | 'second';

const same = (name: string): [string, string] => [name, name];

/** For the languages whose words the browsers of most phones don't know. */
const ownWords: Record<string, OwnWords> = {
  ne: {
    months: 'जनवरी फेब्रुअरी मार्च अप्रिल मे जुन जुलाई अगस्ट सेप्टेम्बर अक्टोबर नोभेम्बर डिसेम्बर',
    weekdays: 'आइतबार सोमबार मङ्गलबार बुधबार बिहीबार शुक्रबार शनिबार',
    units: {
      year: same('वर्ष'),
      month: same('महिना'),
      week: same('हप्ता'),
      day: same('दिन'),
      hour: same('घण्टा'),
      minute: same('मिनेट'),
      second: same('सेकेन्ड'),
    },
    ago: 'अघि',
  },
  or: {
    months: 'ଜାନୁଆରୀ ଫେବୃଆରୀ ମାର୍ଚ୍ଚ ଅପ୍ରେଲ ମଇ ଜୁନ ଜୁଲାଇ ଅଗଷ୍ଟ ସେପ୍ଟେମ୍ବର ଅକ୍ଟୋବର ନଭେମ୍ବର ଡିସେମ୍ବର',
    weekdays: 'ରବିବାର ସୋମବାର ମଙ୍ଗଳବାର ବୁଧବାର ଗୁରୁବାର ଶୁକ୍ରବାର ଶନିବାର',
    units: {
      year: same('ବର୍ଷ'),
      month: same('ମାସ'),
      week: same('ସପ୍ତାହ'),
      day: same('ଦିନ'),
      hour: same('ଘଣ୍ଟା'),
      minute: same('ମିନିଟ୍'),
      second: same('ସେକେଣ୍ଡ'),
    },
    ago: 'ପୂର୍ବେ',
  },
  pa: {
    months: 'ਜਨਵਰੀ ਫ਼ਰਵਰੀ ਮਾਰਚ ਅਪ੍ਰੈਲ ਮਈ ਜੂਨ ਜੁਲਾਈ ਅਗਸਤ ਸਤੰਬਰ ਅਕਤੂਬਰ ਨਵੰਬਰ ਦਸੰਬਰ',
    weekdays: 'ਐਤਵਾਰ ਸੋਮਵਾਰ ਮੰਗਲਵਾਰ ਬੁੱਧਵਾਰ ਵੀਰਵਾਰ ਸ਼ੁੱਕਰਵਾਰ ਸ਼ਨਿੱਚਰਵਾਰ',
    units: {
      year: same('ਸਾਲ'),
      month: ['ਮਹੀਨਾ', 'ਮਹੀਨੇ'],
      week: ['ਹਫ਼ਤਾ', 'ਹਫ਼ਤੇ'],
      day: same('ਦਿਨ'),
      hour: ['ਘੰਟਾ', 'ਘੰਟੇ'],
      minute: same('ਮਿੰਟ'),
      second: same('ਸਕਿੰਟ'),
    },
    ago: 'ਪਹਿਲਾਂ',
  },
  sd: {
    months: 'جنوري فيبروري مارچ اپريل مئي جون جولاءِ آگسٽ سيپٽمبر آڪٽوبر نومبر ڊسمبر',
    weekdays: 'آچر سومر اڱارو اربع خميس جمعو ڇنڇر',
    units: {
      year: same('سال'),
      month: ['مهينو', 'مهينا'],
      week: ['هفتو', 'هفتا'],
      day: same('ڏينهن'),
      hour: same('ڪلاڪ'),
      minute: same('منٽ'),
      second: same('سيڪنڊ'),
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
      week: same('toddobaad'),
      day: ['maalin', 'maalmood'],
      hour: ['saacad', 'saacadood'],
      minute: ['daqiiqo', 'daqiiqo'],
      second: same('ilbiriqsi'),
    },
    ago: 'ka hor',
  },
};

/** Of the calendar and the digits that the store's papers have. */
const tagOf = (code: string) => `${code}-u-ca-gregory-nu-latn`;

type Part = 'month' | 'weekday' | 'dayPeriod';

const parts: [Part, Intl.DateTimeFormatOptions][] = [
  // Beside a day, months have another ending in some languages.
  ['month', { month: 'long', day: 'numeric' }],
  ['month', { month: 'short', day: 'numeric' }],
  ['weekday', { weekday: 'long' }],
  ['weekday', { weekday: 'short' }],
  ['dayPeriod', { hour: 'numeric', hour12: true }],
];

/** Among them is every month, every weekday and both halves of the day. */
const moments = Array.from(
  { length: 84 },
  (_, count) => new Date(Date.UTC(2026, count % 12, 1 + (count % 7), count % 24)),
);

function namesIn(code: string): string[] {
  const own = ownWords[code];
  return parts.flatMap(([part, options]) => {
    const format = new Intl.DateTimeFormat(tagOf(own ? 'en' : code), {
      ...options,
      timeZone: 'UTC',
    });
    const alone = new Intl.DateTimeFormat(tagOf(code), { month: 'short', timeZone: 'UTC' });
    return moments.map((moment) => {
      if (own && part === 'month') return own.months.split(' ')[moment.getUTCMonth()];
      if (own && part === 'weekday') return own.weekdays.split(' ')[moment.getUTCDay()];
      const name = format.formatToParts(moment).find(({ type }) => type === part)?.value ?? '';
      // Where months are counted, the word for "month" isn't part of the number.
      return /^\d+$/.test(name) ? alone.format(moment) : name;
    });
  });
}

const known = new Map<string, Map<string, string>>();

function wordsOf(code: string): Map<string, string> {
  let words = known.get(code);
  if (!words) {
    const names = namesIn(code);
    words = new Map(namesIn('en').map((name, position) => [name, names[position]]));
    known.set(code, words);
  }
  return words;
}

const units: Record<string, Unit> = { month: 'month', day: 'day', hr: 'hour', min: 'minute' };

function inUnits(count: string, unit: Unit): string {
  const own = ownWords[language()]?.units[unit];
  if (own) return `${count} ${own[Number(count) === 1 ? 0 : 1]}`;
  const format = { style: 'unit', unit, unitDisplay: 'long' } as const;
  return new Intl.NumberFormat(tagOf(language()), format).format(Number(count));
}

const months = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

/** "27-12-2026", "Mar 05, 2024" and "March 08", as records hold them, in the order in which the app writes dates. */
const inOrder = (written: string): string =>
  written
    .replace(
      /\b(\d\d)-(\d\d)-(\d{4})\b/g,
      (_, day, month, year) => `${Number(day)} ${months[month - 1]} ${year}`,
    )
    .replace(
      /\b([A-Z][a-z]+) (\d\d)\b(?:, (\d{4}))?/g,
      (_, month, day, year) => `${Number(day)} ${month}${year ? ` ${year}` : ''}`,
    );

/** A date, time or duration that is written in English, as records hold some, in the app's language: "19 Dec, 08:30 PM". */
export function inWords(written: string): string {
  const code = language();
  // "10:00 AM" never breaks.
  const whole = inOrder(written).replace(/(\d) (?=[A-Za-z])|([a-z]) (?=\d)/g, '$1$2\u00a0');
  if (code === 'en') return whole;
  const words = wordsOf(code);
  return whole.replace(
    /([\d.]+)\s(month|day|hr|min)s?\b|[A-Za-z]+/g,
    (part, count?: string, unit?: string) =>
      count && unit ? inUnits(count, units[unit]) : (words.get(part) ?? part),
  );
}

/** "2 hours ago" */
export function timeAgo(count: number, unit: Unit): string {
  const own = ownWords[language()];
  if (own) return `${count} ${own.units[unit][count === 1 ? 0 : 1]} ${own.ago}`;
  return new Intl.RelativeTimeFormat(tagOf(language())).format(-count, unit);
}
