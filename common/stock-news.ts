/** What the store writes to those who wait for a product. */
export const stockNews = (name: string | undefined): string => `${name} is back in stock.`;

/** The product's name in such a message; nothing for other texts. */
export const readStockNews = (text: string): string | undefined =>
  /^(.+) is back in stock\.$/.exec(text)?.[1];
