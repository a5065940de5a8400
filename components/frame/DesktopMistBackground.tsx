/** Drifting mist that fills its container. Decoration only. */
export function DesktopMistBackground() {
  return (
    <div
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 overflow-hidden rounded-[inherit] bg-[#000]"
    >
      <div className="mist-breath" />
      <div className="absolute inset-0 opacity-78">
        <div className="mist mist-wide" />
        <div className="mist mist-side" />
        <div className="mist mist-front" />
        <div className="mist mist-haze" />
      </div>
      <div className="mist-vignette" />
      <div className="mist-grain grain" />
    </div>
  );
}
