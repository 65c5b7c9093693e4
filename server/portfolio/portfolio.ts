import type { Content } from '../store.ts';
import { addActivities } from './activities.ts';
import { addAssessments } from './assessments.ts';
import { addCatalogues } from './catalogues.ts';
import { categoryRows } from './categories.ts';
import { addConfiguration } from './configuration.ts';
import { addDefects } from './defects.ts';
import { Dice } from './dice.ts';
import { addEquipment } from './equipment.ts';
import { addKeys } from './keys.ts';
import { addLargeCheck } from './large-check.ts';
import { addLargeServiceCheck } from './large-service-check.ts';
import { addLocations } from './locations.ts';
import { addMeasures } from './measures.ts';
import { addMeters } from './meters.ts';
import { addPeople } from './people.ts';
import { addPlaces } from './places.ts';
import { addQuestions, templatesOf } from './questions.ts';
import { addQuickChecks } from './quick-checks.ts';
import { addScales } from './scales.ts';
import { addServiceChecks } from './service-checks.ts';
import { addLargeStock, addStock } from './stock.ts';
import { addTaskQuestions } from './task-questions.ts';
import { addTickets } from './tickets.ts';
import { addUpkeep } from './upkeep.ts';

/** Raise it when tables or generated data change: kept data files are then made anew. */
const EDITION = 16;

/** The buildings of an invented town, always the same, with so many installations. */
export const portfolio = (installations: number): Content => ({
  edition: EDITION,
  fill(store) {
    store.insertAll('vrk_categories', categoryRows());
    addPeople(store, templatesOf('quickcheck'));
    addCatalogues(store);
    addQuestions(store);
    addScales(store);
    addConfiguration(store, addPlaces(store, new Dice(20_260_301), installations));
    addUpkeep(store, new Dice(20_260_302));
    addDefects(store);
    addTickets(store);
    addMeasures(store);
    addTaskQuestions(store);
    addEquipment(store);
    addMeters(store);
    addActivities(store, addLocations(store));
    addQuickChecks(store);
    addServiceChecks(store);
    const hospital = installations >= 5000 ? addLargeCheck(store) : undefined;
    if (hospital) addLargeServiceCheck(store, hospital);
    addAssessments(store);
    addStock(store);
    if (hospital) addLargeStock(store, hospital);
    addKeys(store);
  },
});
