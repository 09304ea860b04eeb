import { expect, test } from 'vitest'
import { isAllowedTopic, isPrivateHost } from './mqttAddress.ts'

test('private hosts are told from public ones and from names that only look like them', () => {
  const inside = [
    ' [::1] ',
    'LOCALHOST',
    '127.0.0.9',
    '10.1.2.3',
    '172.16.0.1',
    '172.31.255.255',
    'fd12::1',
    'fe80::1',
  ]
  const outside = ['172.32.0.1', '8.8.8.8', '127.0.0.1.example.com', '10.example.com', 'february.example.com']
  expect([...inside, ...outside].filter(isPrivateHost)).toEqual(inside)
})

test.each([
  ['a/+/c', ['a/x/c', 'a//c'], ['a/x/y/c', 'a/x/cd']],
  ['a/#', ['a/b/c'], ['a', 'xa/b']],
  ['#/a', [], ['x/a']],
  ['$SYS.a/+', ['$SYS.a/b'], ['$SYSxa/b']],
])('the topic pattern %s', (pattern, allowed, refused) => {
  expect([...allowed, ...refused].filter((topic) => isAllowedTopic(topic, [pattern]))).toEqual(allowed)
})
