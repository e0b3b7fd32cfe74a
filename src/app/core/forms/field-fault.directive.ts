import { Directive, ElementRef, effect, forwardRef, inject, input } from '@angular/core';
import { NG_VALIDATORS, type ValidationErrors, type Validator } from '@angular/forms';

/**
 * Shows below a field what is wrong with its text, once the user has left the field. `Busy.save` doesn't save the form until
 * the text is corrected.
 */
@Directive({
  selector: 'ion-input[fault][ngModel]',
  providers: [{ provide: NG_VALIDATORS, useExisting: forwardRef(() => FieldFault), multi: true }],
})
export class FieldFault implements Validator {
  /** The message. Empty if the text is fine. */
  readonly fault = input.required<string>();
  private readonly field = inject<ElementRef<HTMLIonInputElement>>(ElementRef).nativeElement;
  private revalidate = () => {};

  constructor() {
    effect(() => {
      this.field.errorText = this.fault() || undefined;
      this.revalidate();
    });
  }

  /** Makes the field invalid if it has a fault. Ionic then shows the message. */
  validate(): ValidationErrors | null {
    return this.fault() ? { fault: true } : null;
  }

  registerOnValidatorChange(revalidate: () => void): void {
    this.revalidate = revalidate;
  }
}

/** Moves the user to the first field with a fault in a form. Returns whether there is one. */
export function focusInvalidField(form: Element): boolean {
  const field = [...form.querySelectorAll('ion-input')].find((one) => one.errorText);
  // The user may never have been in this field: another one has changed, and they no longer fit together.
  field?.classList.add('ion-touched');
  void field?.setFocus();
  return field !== undefined;
}
