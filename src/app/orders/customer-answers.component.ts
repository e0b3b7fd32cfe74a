import { Component, computed, input } from '@angular/core';
import type { Order } from './order';

/** The customer's answers to the store's own questions, from the checkout and the sign-up form. */
@Component({
  selector: 'app-customer-answers',
  template: `
    @for (answer of answers(); track $index) {
      <p class="fine">{{ answer.name }}: <b>{{ answer.value }}</b></p>
    }
  `,
})
export class CustomerAnswersComponent {
  readonly order = input.required<Order>();

  protected readonly answers = computed(() => {
    const { customField, signUpField } = this.order();
    return [customField, signUpField].flatMap((answer) => (answer?.value ? answer : []));
  });
}
