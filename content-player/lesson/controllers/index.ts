/*
 * Gathers the controllers for the rest of the player; importing it registers the two types,
 * without which no declaration of them yields a controller.
 */
import { forgetControllerFiles } from './controller-files';
import { ControllerManager } from './controller-manager';
import { DataController } from './data-controller';
import { ItemController } from './item-controller';

export { Controller, type FeedbackMessage } from './controller';
export { preloadControllerFiles } from './controller-files';
export { ControllerManager, DataController, ItemController };

ControllerManager.registerController('data', DataController);
ControllerManager.registerController('items', ItemController);

/** Leaves nothing of a lesson's controllers for the next lesson. */
export function cleanUpControllers(): void {
  // Aborts requests under way, so that none delivers into the emptied registry.
  forgetControllerFiles();
  ControllerManager.reset();
  ControllerManager.errors.length = 0;
}
