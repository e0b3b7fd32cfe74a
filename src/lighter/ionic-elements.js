// The tabs import two components from Ionic's list of all components, and the first start would load the whole list. This file
// replaces it.
export { IonTab } from '@ionic/angular/ion-tab';
export { IonTabBar } from '@ionic/angular/ion-tab-bar';
