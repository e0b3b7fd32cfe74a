import {
  Component,
  type ElementRef,
  ViewEncapsulation,
  computed,
  effect,
  input,
  model,
  untracked,
  viewChild,
} from '@angular/core';
import intlTelInput from 'intl-tel-input';
import { isDeepEqual } from '../../../core/data/merge';
import { nationalNumber, phoneFieldCountries } from './phone-number';

/** A phone number with its country code, which can be changed where the store serves several countries. */
@Component({
  selector: 'app-phone-field',
  template: `<input
    #field
    type="tel"
    name="phone"
    autocomplete="tel-national"
    maxlength="20"
    dir="ltr"
    [value]="phoneNo()"
    [placeholder]="label()"
    [attr.aria-label]="label()"
    (input)="phoneNo.set(number())"
  />`,
  styleUrl: './phone-field.component.scss',
  // The library makes elements of its own.
  encapsulation: ViewEncapsulation.None,
  host: { class: 'field' },
})
export class PhoneFieldComponent {
  readonly label = input.required<string>();
  /** Two-letter codes; `first` is the one to begin with. */
  readonly countries = input<{ served: string[]; first: string }>({ served: [], first: '' });
  /** As in "+91". */
  readonly countryCode = model.required<string>();
  /** Digits without the country code. */
  readonly phoneNo = model('');

  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  private readonly choice = computed(
    () => {
      const { served, first } = this.countries();
      const all = intlTelInput.getAllCountries();
      return phoneFieldCountries(all, served, first, untracked(this.countryCode));
    },
    { equal: isDeepEqual },
  );

  constructor() {
    let isTyping = false;
    effect((onCleanup) => {
      const { first, offered } = this.choice();
      const field = this.field().nativeElement;
      const oneOnly = offered.length < 2;
      const library = intlTelInput(field, {
        initialCountry: first,
        onlyCountries: offered,
        countryNameLocale: document.documentElement.lang,
        countrySelectorMode: oneOnly ? 'OFF' : 'DROPDOWN',
        countrySearch: offered.length > 8,
        separateDialCode: true,
        showFlags: false,
      });
      if (isTyping) field.focus();
      const follow = () => {
        const country = library.getSelectedCountry();
        if (country) this.countryCode.set(`+${country.dialCode}`);
      };
      field.addEventListener('countrychange', follow);
      onCleanup(() => {
        // The store's countries may come while somebody types, and the library moves the field out of its hands.
        isTyping = document.activeElement === field;
        field.removeEventListener('countrychange', follow);
        library.destroy();
      });
    });
  }

  protected number(): string {
    return nationalNumber(this.field().nativeElement.value, this.countryCode());
  }
}
