import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import type { Order } from './order';

/** What the customer has answered to the store's own questions, at checkout and when signing up. */
@Component({
  selector: 'app-store-questions',
  template: `
    @for (answer of answers(); track $index) {
      <ion-card>
        <h2>{{ answer.name }}</h2>
        <p>{{ answer.value }}</p>
      </ion-card>
    }
  `,
  imports: [IonCard],
})
export class StoreQuestionsComponent {
  readonly order = input.required<Order>();

  protected readonly answers = computed(() => {
    const { customField, signUpField } = this.order();
    return [customField, signUpField].flatMap((answer) => (answer?.value ? answer : []));
  });
}
