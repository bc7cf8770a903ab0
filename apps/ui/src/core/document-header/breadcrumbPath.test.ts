/*
 * Checks which project name and segments a path gives, with either kind of slash, and when it
 * gives null.
 */
import { expect, test } from 'vitest';
import { breadcrumbPath } from './breadcrumbPath';

// `orders-old` begins like `orders` but lies beside it, hence null.
test.each([
  ['/work/orders', '/work/orders/api/users.pelm', 'orders: api > users.pelm'],
  ['/work/orders/', '/work/orders/users.pelm', 'orders: users.pelm'],
  ['C:\\work\\orders', 'C:\\work\\orders\\api\\users.pelm', 'orders: api > users.pelm'],
  ['/work/orders', '/work/orders-old/users.pelm', null],
  ['/work/orders', null, null],
  ['', '/users.pelm', null],
])('of the project %s, %s is shown as %s', (project, source, expected) => {
  const path = breadcrumbPath(project, source);
  expect(path && `${path.projectName}: ${path.segments.join(' > ')}`).toBe(expected);
});
