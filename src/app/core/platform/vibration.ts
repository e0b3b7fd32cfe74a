/** Vibrates briefly if the device can. */
export async function vibrate(duration = 100): Promise<void> {
  const { Haptics } = await import('@capacitor/haptics');
  await Haptics.vibrate({ duration }).catch(() => undefined);
}
