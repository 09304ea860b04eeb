#include "Servo.h"
#include <util/atomic.h>

// A frame of 20 ms is cut into eight slots; each servo's pulse begins with its slot.
static const uint8_t SLOTS = 8;
static const uint16_t SLOT_US = 2500;
static const uint8_t TICKS_PER_US = F_CPU / 8 / 1000000;

static volatile struct {
  uint8_t pin;
  uint16_t ticks;  // 0 while the slot is free
} slots[SLOTS];
static volatile uint8_t current;
static volatile bool isPulsing;

ISR(TIMER1_COMPA_vect) {
  current = (current + 1) % SLOTS;
  isPulsing = slots[current].ticks != 0;
  if (!isPulsing) return;
  OCR1B = slots[current].ticks;
  digitalWrite(slots[current].pin, HIGH);
}

ISR(TIMER1_COMPB_vect) {
  if (isPulsing) digitalWrite(slots[current].pin, LOW);
}

bool Servo::attach(uint8_t pin, int shortest, int longest) {
  detach();
  for (uint8_t n = 0; n < SLOTS && slot < 0; n++)
    if (slots[n].ticks == 0) slot = n;
  if (slot < 0) return false;
  shortestUs = max(shortest, 100);
  longestUs = min(longest, (int)SLOT_US - 50);
  pinMode(pin, OUTPUT);
  slots[slot].pin = pin;
  writeMicroseconds(pulseUs);
  ATOMIC_BLOCK(ATOMIC_RESTORESTATE) {
    TCCR1A = 0;
    TCCR1B = _BV(WGM12) | _BV(CS11);  // counts to OCR1A, at an eighth of the clock
    OCR1A = SLOT_US * TICKS_PER_US - 1;
    TIMSK1 = _BV(OCIE1A) | _BV(OCIE1B);
  }
  return true;
}

void Servo::detach() {
  if (slot < 0) return;
  ATOMIC_BLOCK(ATOMIC_RESTORESTATE) { slots[slot].ticks = 0; }
  slot = -1;
}

void Servo::write(int degrees) {
  writeMicroseconds(map(constrain(degrees, 0, 180), 0, 180, shortestUs, longestUs));
}

void Servo::writeMicroseconds(int us) {
  pulseUs = constrain(us, shortestUs, longestUs);
  if (slot < 0) return;
  ATOMIC_BLOCK(ATOMIC_RESTORESTATE) { slots[slot].ticks = pulseUs * TICKS_PER_US; }
}
