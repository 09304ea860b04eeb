#include "MovingAverage.h"

int MovingAverage::add(int reading) {
  sum += (long)reading - readings[next];
  readings[next] = reading;
  next = (next + 1) % SIZE;
  if (count < SIZE) count++;
  return sum / count;
}
