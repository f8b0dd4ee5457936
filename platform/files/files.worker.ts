/*
 * Answers calls of `operations` in the worker, and begins making the standing folders as it
 * starts.
 */
import { makeStandingFolders, operations } from './operations';
import { answerCalls } from './worker-calls';

answerCalls(operations, makeStandingFolders());
