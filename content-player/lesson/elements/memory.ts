import { ControllerManager } from '../controllers';
import type { Entry } from '../controllers/controller';
import { allOf } from './scope';
import type { StageMemory } from './stage';
import type { ThemePlugin } from './theme';

/** All that a lesson knows by now. With it, it can go on where it was after its page has been loaded anew. */
interface LessonMemory {
  params: Record<string, unknown>;
  stages: Record<string, StageMemory | undefined>;
  /** In the order in which the lesson makes them: the questions drawn, with their scores, and where each stands. */
  controllers: { id: string; model?: Entry | Entry[]; index: number }[];
  /** What the pages so far have named; of a controller, its place in the list above. */
  variables: Record<string, string | undefined>;
  controllerNames: Record<string, number>;
}

export function memoryOf({ _contentParams: params, memories: stages, _currentScene: stage }: ThemePlugin): string {
  const { loaded } = ControllerManager;
  const names = Object.entries(allOf(stage?.scope.controllers));
  const memory: LessonMemory = {
    params,
    stages,
    // The stage moves its controller one item on as it is built.
    controllers: loaded.map((controller) => {
      const { _id: id, _model: model, _index: index } = controller;
      return { id, model, index: controller === stage?._stageController ? index - 1 : index };
    }),
    variables: allOf(stage?.scope.variables),
    controllerNames: Object.fromEntries(names.map(([name, controller]) => [name, loaded.indexOf(controller!)])),
  };
  return JSON.stringify(memory);
}

export function recall(theme: ThemePlugin, text: string): void {
  const memory = JSON.parse(text) as LessonMemory;
  const { loaded } = ControllerManager;
  const scope = theme._currentScene?.scope;
  Object.assign(theme._contentParams, memory.params);
  Object.assign(theme.memories, memory.stages);
  memory.controllers.forEach(({ id, model, index }, place) => {
    if (loaded[place]?._id === id) Object.assign(loaded[place], { _model: model, _index: index });
  });
  Object.assign(scope?.variables ?? {}, memory.variables);
  for (const [name, place] of Object.entries(memory.controllerNames))
    if (scope) scope.controllers[name] = loaded[place];
}
