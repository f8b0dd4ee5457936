/*
 * Runs inside the worker that `extract` starts, and answers its calls there.
 */
import { answerCalls } from '../files/worker-calls';
import { operations } from './extract';

answerCalls(operations);
