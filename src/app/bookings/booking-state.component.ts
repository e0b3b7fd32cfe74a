import { TitleCasePipe } from '@angular/common';
import { Component, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import type { BookingStatus } from './booking';

const looks: Record<BookingStatus, string> = {
  pending: 'warn',
  accepted: 'info',
  claimed: 'info',
  completed: 'good',
  rejected: 'bad',
};

@Component({
  selector: 'app-booking-state',
  template: `<ion-badge class="state" [class]="look()">{{ status() | titlecase }}</ion-badge>`,
  imports: [IonBadge, TitleCasePipe],
})
export class BookingStateComponent {
  readonly status = input.required<BookingStatus>();
  protected readonly look = computed(() => looks[this.status()]);
}
