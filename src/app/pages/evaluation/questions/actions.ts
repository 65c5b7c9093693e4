import { addIcons } from 'ionicons';
import {
  bulb,
  camera,
  chatboxEllipses,
  checkmark,
  clipboard,
  close,
  hammer,
  informationCircle,
  repeat,
} from 'ionicons/icons';

import type { Frage } from '../../../services/evaluation/answers/question';
import type { EvaluationKind } from '../../../services/evaluation/checks/kinds';

addIcons({ bulb, camera, chatboxEllipses, checkmark });
addIcons({ clipboard, close, hammer, informationCircle, repeat });

/** What the question box tells its page; the page does the rest. */
export type Aktion =
  /** The questions were drawn anew, or got their answer rows: the status must be counted again. */
  { readonly funktion: 'update'; readonly frage: Record<string, never> } | FrageAktion;

export interface FrageAktion {
  readonly funktion: 'updateFrage' | Funktion;
  /** The page's own record, already changed. */
  readonly frage: Frage;
}

type Funktion = 'sto' | 'bm' | 'photo' | 'mn' | 'tfrage' | 'deakt' | 'showtipp' | 'showkomm';

export interface ActionButton {
  readonly funktion: Funktion;
  readonly icon: string;
  /** Key of its name. */
  readonly name: string;
  readonly kinds: readonly EvaluationKind[];
  readonly shown?: (frage: Frage) => boolean;
  /** Something was done here already; a number is shown. */
  readonly done?: (frage: Frage) => number | boolean;
}

const exchangeable = ({ pf, nichtrelevant }: Frage) => !pf && nichtrelevant !== 1;

/** In the order in which they stand at a question. */
export const ACTIONS: readonly ActionButton[] = [
  {
    funktion: 'sto',
    icon: 'hammer',
    name: 'STO.malfunction',
    kinds: ['qc', 'qcn'],
    done: ({ sto }) => sto ?? 0,
  },
  {
    funktion: 'bm',
    icon: 'chatbox-ellipses',
    name: 'GENERAL.ALERTS.remark',
    kinds: ['qs', 'fk', 'rb', 'tb', 'qc', 'qcn', 'zb'],
    done: ({ bemerkung }) => bemerkung !== '',
  },
  {
    funktion: 'photo',
    icon: 'camera',
    name: 'MODALS.camera.title',
    kinds: ['qs', 'fk', 'rb', 'tb', 'qc', 'qcn'],
    done: ({ bilder }) => bilder,
  },
  {
    funktion: 'mn',
    icon: 'clipboard',
    name: 'MN.measures',
    kinds: ['qs', 'rb', 'tb', 'qc', 'qcn', 'zb'],
  },
  {
    funktion: 'tfrage',
    icon: 'repeat',
    name: 'GENERAL.ALERTS.exchangequestion',
    kinds: ['qs', 'rb', 'tb', 'qc', 'qcn'],
    shown: exchangeable,
  },
  {
    funktion: 'deakt',
    icon: 'close',
    name: 'HELPERS.QUESTIONS.hide',
    kinds: ['qs', 'rb', 'tb', 'qc', 'qcn', 'zb'],
    shown: exchangeable,
  },
  {
    funktion: 'showtipp',
    icon: 'bulb',
    name: 'GENERAL.ALERTS.tips',
    kinds: ['qs', 'fk'],
  },
  {
    funktion: 'showkomm',
    icon: 'information-circle',
    name: 'GENERAL.ALERTS.comment',
    kinds: ['qs', 'fk', 'rb', 'tb', 'qc', 'qcn', 'zb'],
    shown: ({ kommentar }) => !!kommentar,
  },
];
