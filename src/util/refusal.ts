export { refusalOf } from '@sdk/api/refusal-of';
