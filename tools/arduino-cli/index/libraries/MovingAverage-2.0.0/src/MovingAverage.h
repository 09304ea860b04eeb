// The mean of the last SIZE readings: MovingAverage<16> light;
#pragma once
#include <stdint.h>

template <uint8_t SIZE>
class MovingAverage {
public:
  // Takes a reading and answers the new mean.
  int add(int reading) {
    sum += (long)reading - readings[next];
    readings[next] = reading;
    next = (next + 1) % SIZE;
    if (count < SIZE) count++;
    return sum / count;
  }

private:
  int readings[SIZE] = {};
  uint8_t next = 0, count = 0;
  long sum = 0;
};
