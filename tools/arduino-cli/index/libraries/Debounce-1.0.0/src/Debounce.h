// A push button between a pin and ground.
#pragma once
#include <Arduino.h>

class Debounce {
public:
  explicit Debounce(uint8_t pin, uint16_t settleMs = 20) : pin(pin), settleMs(settleMs) {}

  void begin() { pinMode(pin, INPUT_PULLUP); }

  // Call it often: the answer changes once the pin has kept its new level for settleMs.
  bool isDown() {
    bool level = digitalRead(pin) == LOW;
    if (level == down) steadyAt = millis();
    else if (millis() - steadyAt >= settleMs) down = level;
    return down;
  }

private:
  uint8_t pin;
  uint16_t settleMs;
  bool down = false;
  unsigned long steadyAt = 0;
};
