import { expect, test } from 'vitest'
import { allowedFlags, splitFlags } from './allowedFlags.ts'

test.each([
  ['-I inc "-Ia b" -isystem/sys --sysroot ..', ['-I/p/inc', '-I/p/a b', '-isystem/sys', '--sysroot=/']],
  ['-DNAME=\\"x\\" -D ON -UOFF -include pre.h', ['-DNAME="x"', '-DON', '-UOFF', '-includepre.h']],
  ['-std=c++17 -x c++ -target avr -mmcu=atmega8', ['-std=c++17', '-xc++', '--target=avr', '-mmcu=atmega8']],
  ['-MJ../thesis -fmodules-cache-path=/x -gen-cdb-fragment-path /x -o out -wrapper /bin/sh,x @more', []],
  ['-Xclang -load -mllvm -x -module-dependency-dir /x -include-pch x -D -MJx --target=./own', []],
])('of %s clangd gets %j', (line, flags) => expect(allowedFlags(splitFlags(line), '/p')).toEqual(flags))
