// Hobby servos. They take Timer 1, so analogWrite() no longer works on its pins (9 and 10 of an Uno).
#pragma once
#include <Arduino.h>

class Servo {
public:
  // False when eight servos are attached already.
  bool attach(uint8_t pin, int shortestUs = 544, int longestUs = 2400);
  void detach();
  bool attached() const { return slot >= 0; }

  void write(int degrees);
  void writeMicroseconds(int us);
  int read() const { return map(pulseUs + 1, shortestUs, longestUs, 0, 180); }

private:
  int8_t slot = -1;
  int shortestUs = 544, longestUs = 2400, pulseUs = 1500;
};
