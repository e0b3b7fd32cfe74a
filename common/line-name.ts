/** What was bought: of goods in several colours also which one. */
export const lineName = ({ name, color }: { name?: string; color?: { name?: string } }): string =>
  color?.name ? `${name}, ${color.name}` : (name ?? '');
