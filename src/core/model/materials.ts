/** The filaments that the app knows. Selects, prices, estimates, the slicer and the readers of files all ask here. */

interface Material {
  /** What people call it, where that isn't its code. */
  readonly name?: string;
  /** g/cm³ */
  readonly density: number;
  /** The temperatures that labels of spools usually give. */
  readonly labelTemp: string;
  /** Takes up water from the air, and wants to be dried. */
  readonly isThirsty: boolean;
}

export interface PrintableMaterial extends Material {
  /** As the G-code names it. */
  readonly label: string;
  /** Temperatures in °C. */
  readonly nozzle: number;
  readonly bed: number;
  /** What the hot end melts of it, in mm³/s. */
  readonly maxVolumetric: number;
  /** Seconds that a layer needs to become firm before the next one lies on it. */
  readonly slowLayerTime: number;
  /** Share of the fan's full speed. */
  readonly fan: number;
  /** It cracks in a draught, and asks for a closed printer. */
  readonly isDelicate: boolean;
  /** What is extruded, relative to the volume of the line. */
  readonly flow: number;
  /** mm of filament drawn back at the end. */
  readonly retract: number;
  /** Usual price in Kč. */
  readonly pricePerKg: number;
}

/** Stands in wherever a material isn't named, or isn't known. */
export const PLA: PrintableMaterial = {
  label: "PLA",
  density: 1.24,
  labelTemp: "195–220 °C",
  isThirsty: false,
  nozzle: 210,
  bed: 60,
  maxVolumetric: 12,
  slowLayerTime: 8,
  fan: 1,
  isDelicate: false,
  flow: 1,
  retract: 0.8,
  pricePerKg: 500,
};

const PETG: PrintableMaterial = {
  label: "PETG",
  density: 1.27,
  labelTemp: "230–255 °C",
  isThirsty: true,
  nozzle: 240,
  bed: 75,
  maxVolumetric: 10,
  slowLayerTime: 8,
  fan: 0.5,
  isDelicate: false,
  flow: 0.98,
  retract: 1,
  pricePerKg: 550,
};

const ABS: PrintableMaterial = {
  label: "ABS",
  density: 1.04,
  labelTemp: "240–260 °C",
  isThirsty: true,
  nozzle: 255,
  bed: 100,
  maxVolumetric: 12,
  slowLayerTime: 8,
  fan: 0,
  isDelicate: true,
  flow: 0.98,
  retract: 0.8,
  pricePerKg: 550,
};

const ASA: PrintableMaterial = { ...ABS, label: "ASA", density: 1.07, labelTemp: "245–265 °C", pricePerKg: 650 };

const TPU: PrintableMaterial = {
  label: "TPU",
  density: 1.21,
  labelTemp: "210–230 °C",
  isThirsty: true,
  nozzle: 225,
  bed: 50,
  maxVolumetric: 3.5,
  slowLayerTime: 10,
  fan: 1,
  isDelicate: false,
  flow: 1.05,
  retract: 0.4,
  pricePerKg: 900,
};

/** By their codes, in the order in which they are offered. */
export const PRINTABLE_MATERIALS: ReadonlyMap<string, PrintableMaterial> = new Map(
  [PLA, PETG, ABS, ASA, TPU].map((material) => [material.label, material]),
);

export const printableMaterial = (code: string | undefined): PrintableMaterial =>
  PRINTABLE_MATERIALS.get(code ?? "") ?? PLA;

export const OTHER_MATERIAL: Material = { density: PLA.density, labelTemp: "200–240 °C", isThirsty: false };

/** What a spool of the stock may be of, by the code that its record holds. */
export const MATERIALS: ReadonlyMap<string, Material> = new Map<string, Material>([
  ...PRINTABLE_MATERIALS,
  ["PA", { name: "PA / Nylon", density: 1.14, labelTemp: "250–280 °C", isThirsty: true }],
  ["PC", { density: 1.2, labelTemp: "260–290 °C", isThirsty: true }],
  ["Jiný", { ...OTHER_MATERIAL, name: "Jiný" }],
]);

/** In mm. */
export const FILAMENT_DIAMETER = 1.75;
/** Of the filament's cross-section, in mm². */
export const FILAMENT_AREA = Math.PI * (FILAMENT_DIAMETER / 2) ** 2;
