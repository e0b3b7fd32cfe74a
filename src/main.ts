import { handleStartError } from './app/core/start/start-notice';
import { prefetchHome } from './app/page-records/home-prefetch';
import { environment } from './environments/environment';

const begin = () => import('./app/start').then(({ start }) => start()).catch(handleStartError);

// A store that answers only its own apps has to hear from the first question on who asks.
if (environment.firebase.appCheckKey) {
  void import('./app/core/network/app-check')
    .then(({ enableAppCheck }) => enableAppCheck())
    .finally(begin);
} else {
  prefetchHome();
  void begin();
}

// A browser's first look at its languages takes a slow phone a tenth of a second, which it has to spare while the program comes.
Intl.NumberFormat.supportedLocalesOf('en');
