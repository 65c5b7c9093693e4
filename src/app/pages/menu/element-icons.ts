import { addIcons } from 'ionicons';
import {
  barcodeOutline,
  businessOutline,
  cogOutline,
  folderOutline,
  homeOutline,
  layersOutline,
  settingsOutline,
} from 'ionicons/icons';

addIcons({ barcodeOutline, businessOutline, cogOutline, folderOutline });
addIcons({ homeOutline, layersOutline, settingsOutline });

/** Of elements in a side menu, and of what they lie in. */
export const ELEMENT_ICONS = {
  objekt: 'home-outline',
  gebaeude: 'business-outline',
  etage: 'layers-outline',
  ordner: 'folder-outline',
  raum: 'home-outline',
  anlage: 'settings-outline',
  teil: 'cog-outline',
  equipment: 'barcode-outline',
} as const;
