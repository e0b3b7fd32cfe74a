import { Component, computed, input } from '@angular/core';
import { PhoneLinkPipe } from '../core/language/pipes/phone-link.pipe';
import { type UserAddress, formatAddress } from './user-address';

/** Shows a name, an address and a phone number. Projected content appears beside the phone number. */
@Component({
  selector: 'app-address',
  imports: [PhoneLinkPipe],
  template: `
    @if (address().name; as name) {
      <h3 aria-level="2">{{ name }}</h3>
    }
    @if (addressText()) {
      <p class="dim">
        <bdi>{{ addressText() }}</bdi>
      </p>
    }
    <p class="dim ways">
      @if (canCall()) {
        <a class="link" [href]="address().phoneNo | phoneLink">
          <bdi>{{ address().phoneNo }}</bdi>
        </a>
      } @else {
        <bdi>{{ address().phoneNo }}</bdi>
      }
      <ng-content />
    </p>
  `,
  styles: `
    :host {
      user-select: text;
    }
    .ways {
      display: flex;
      flex-wrap: wrap;
      gap: 12px 20px;
    }
  `,
})
export class AddressComponent {
  readonly address = input.required<Partial<UserAddress>>();
  readonly canCall = input(false);

  protected readonly addressText = computed(() => formatAddress(this.address()));
}
