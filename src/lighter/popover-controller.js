// The framework provides this to every app. Ours opens no popover of its own; lists to choose from bring theirs along.
export class PopoverController {}
