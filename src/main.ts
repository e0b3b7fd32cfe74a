import { askAhead } from './app/widgets/ask-ahead';

const retryAfter = 3000;

// The database's client comes first, so that the store's answers travel beside the rest of the program.
askAhead();

// The texts come right after the program: beside it they would hold it up, and the program asks for them late.
document.querySelector('link[rel=modulepreload]')?.addEventListener('load', () => {
  const texts = document.createElement('link');
  texts.rel = 'preload';
  texts.as = 'fetch';
  texts.crossOrigin = 'anonymous';
  texts.href = 'assets/i18n/en.json';
  document.head.append(texts);
});

import('./app/start').catch(() => {
  document.getElementById('no-line')!.hidden = false;
  setTimeout(() => location.reload(), retryAfter);
});
