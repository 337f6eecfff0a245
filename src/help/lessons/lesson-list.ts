/** What the lessons ask for, step by step, and how the app shows that a step is done. */
import type { RecipeNode } from "../../core/model/types.ts";

/** The app as a lesson sees it. */
export interface LessonState {
  /** A project is open in the editor. */
  readonly editor: boolean;
  readonly bodies: number;
  /** Height of the highest part in millimetres. */
  readonly maxHeight: number;
  /** The steps in the edit history of the selected part. */
  readonly history: readonly RecipeNode[];
  /** A face is picked. */
  readonly face: boolean;
  /** The open dialog, or an empty text. */
  readonly dialog: string;
  /** The outline drawn in the sketcher is closed. */
  readonly sketchClosed: boolean;
}

interface LessonStep {
  readonly text: string;
  /** The wording for a PC, where the way there is another one. */
  readonly pc?: string;
  readonly done: (state: LessonState) => boolean;
  /** The last words of a lesson; there is nothing left to do. */
  readonly final?: true;
}

export interface Lesson {
  readonly id: string;
  readonly title: string;
  readonly time: string;
  /** The steps to take, then a final one. */
  readonly steps: readonly LessonStep[];
}

const hasMade =
  (kind: RecipeNode["kind"]) =>
  ({ history }: LessonState) =>
    history.some((step) => step.kind === kind);
const isHole = (step: RecipeNode) => step.kind === "feature" && step.mode === "cut" && step.profile !== "text";
const never = () => false;

const OPEN_PROJECT: LessonStep = {
  text: "Založ na obrazovce Projekty nový projekt, nebo otevři prázdný.",
  done: ({ editor }) => editor,
};
const ADD_BOX: LessonStep = {
  text: "Přidej kvádr: dole „Přidat“ a v nabídce „Kvádr“.",
  pc: "Přidej kvádr: vlevo „＋ Přidat díl“ a v nabídce „Kvádr“.",
  done: ({ bodies }) => bodies >= 1,
};

export const LESSONS: readonly Lesson[] = [
  {
    id: "hook",
    title: "Háček na zeď",
    time: "3 min",
    steps: [
      { ...OPEN_PROJECT, text: "Založ nový projekt: na obrazovce Projekty tlačítko „＋ Nový projekt“." },
      ADD_BOX,
      {
        text: "Zvyš kvádr na 60 mm: v levé liště (vysuneš ji šipkou „›“) zvol „Rozměr“, osa „Y ↑“, hodnota 60 a „Použít“.",
        pc: "Zvyš kvádr na 60 mm: vpravo ve Vlastnostech přepiš „Výška Y“ na 60.",
        done: ({ maxHeight }) => maxHeight >= 59.5,
      },
      {
        text: "Přidej díru pro šroub: dole „Vybrat“, „Plocha“, klepni na přední stěnu a zvol „Průchozí díra“. Velikost najdeš v seznamu „Díra pro šroub“.",
        pc: "Přidej díru pro šroub: dvojklikem vyber přední stěnu a vpravo zvol „Průchozí díra“. Velikost najdeš v seznamu „Díra pro šroub“.",
        done: ({ history }) => history.some(isHole),
      },
      {
        text: "Zaobli hrany: dole „Vybrat“, „Hrana“, klepni na hranu a zvol „Zaoblit“.",
        pc: "Zaobli hrany: nahoře u modelu zvol „Hrana“, klikni na hranu a vpravo zvol „Zaoblit“.",
        done: hasMade("fillet"),
      },
      { text: "Hotovo! Háček pošleš do tiskárny tlačítkem „🖨 Tisk“.", done: never, final: true },
    ],
  },
  {
    id: "box",
    title: "Krabička se stěnou 2 mm",
    time: "2 min",
    steps: [
      OPEN_PROJECT,
      ADD_BOX,
      {
        text: "Vyber horní plochu: dole „Vybrat“, „Plocha“ a klepni na vršek kvádru.",
        pc: "Vyber horní plochu dvojklikem na vršek kvádru.",
        done: ({ face }) => face,
      },
      {
        text: "Vydlabej krabičku: dole zvol „Skořepina“, tloušťka stěny 2 mm.",
        pc: "Vydlabej krabičku: vpravo zvol „Skořepina (vydlabat)“, tloušťka stěny 2 mm.",
        done: hasMade("shell"),
      },
      { text: "Hotovo! Tloušťku stěny můžeš kdykoli změnit v historii úprav.", done: never, final: true },
    ],
  },
  {
    id: "vase",
    title: "Váza otočením profilu",
    time: "3 min",
    steps: [
      OPEN_PROJECT,
      {
        text: "Otevři kreslení: dole „Přidat“ a v nabídce „Rotační díl (váza, knoflík)“.",
        pc: "Otevři kreslení: vlevo „＋ Přidat díl“ a v nabídce „Rotační díl (váza, knoflík)“.",
        done: ({ dialog }) => dialog === "poly-sketch-dialog",
      },
      {
        text: "Naklepej půlku obrysu vázy vpravo od oranžové osy a uzavři ji klepnutím na první bod. Číslo u strany z ní udělá oblouk.",
        pc: "Naklikej půlku obrysu vázy vpravo od oranžové osy a uzavři ji kliknutím na první bod. Číslo u strany z ní udělá oblouk.",
        done: ({ sketchClosed }) => sketchClosed,
      },
      { text: "Vytvoř vázu tlačítkem „Otočit do 3D“.", done: hasMade("revolve") },
      { text: "Hotovo! Vázu můžeš ještě vydlabat nástrojem „Skořepina“.", done: never, final: true },
    ],
  },
];

/** The step that a lesson has reached: every one whose goal is there already is passed. */
export const stepReached = ({ steps }: Lesson, current: number, state: LessonState): number =>
  steps.findIndex((step, index) => index >= current && (step.final || !step.done(state)));
