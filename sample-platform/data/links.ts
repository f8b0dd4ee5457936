import { rows } from './names';

/** One link of each sort: what it leads to | its address on this server. */
export const SAMPLE_LINKS = rows(`
  A lesson                                        | /play/content/food-groups
  A textbook                                      | /play/collection/water7
  A course                                        | /explore-course/course/storytelling
  A quiz for signed-in users                      | /play/quiz/quiz-week
  A link that needs a newer app                   | /play/collection/science6?vCode=999
  A course of one state, without the first start  | /explore-course/course/storytelling?channel=vasantpur&role=student&lang=hi
  That state's link to the courses                | /explore-course?channel=vasantpur
  A textbook in a campaign                        | /?utm_source=poster&utm_content={origin}/play/collection/evs3
  A certificate                                   | /certs/storytelling
`).map(([meaning, address]) => ({ meaning, address }));
