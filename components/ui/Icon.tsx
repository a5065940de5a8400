/// <reference path="./offline-icons-module.d.ts" />
import icons from 'virtual:offline-icons';
import { addIcon, type IconProps, Icon as KitIcon } from '@iconify/react/offline';

/** Side length of the square view box in each icon set. */
const unitsOfSet = new Map([
  ['devicon', 128],
  ['lucide', 24],
  ['ph', 256],
  ['simple-icons', 24],
]);

for (const [name, icon] of Object.entries(icons)) {
  const units = unitsOfSet.get(name.slice(0, name.indexOf(':')));
  addIcon(name, { ...icon, width: icon.width ?? units, height: icon.height ?? units });
}

/** Draws an icon by its full name, "ph:star-fill". Nothing is loaded from the network. */
export function Icon(props: IconProps) {
  return <KitIcon ssr {...props} />;
}
Icon.displayName = 'Icon';
