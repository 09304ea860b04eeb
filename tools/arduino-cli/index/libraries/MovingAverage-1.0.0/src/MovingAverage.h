// The mean of the last eight readings.
#pragma once
#include <stdint.h>

class MovingAverage {
public:
  // Takes a reading and answers the new mean.
  int add(int reading);

private:
  static const uint8_t SIZE = 8;
  int readings[SIZE] = {};
  uint8_t next = 0, count = 0;
  long sum = 0;
};
