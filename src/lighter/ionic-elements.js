// The frame with the tabs takes two elements from a list of all; the first start would load the whole list.
export { IonTab } from '@ionic/angular/ion-tab';
export { IonTabBar } from '@ionic/angular/ion-tab-bar';
