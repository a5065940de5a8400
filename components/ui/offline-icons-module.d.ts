/** Made by the build from `offline-icons.ts` and the platforms: the SVG code of each icon under its full name. */
declare module 'virtual:offline-icons' {
  const icons: Readonly<Record<string, { body: string; width?: number; height?: number }>>;
  export default icons;
}
