// A servo on pin 9 waves once a second.
#include <Servo.h>

Servo arm;

void setup() {
  arm.attach(9);
}

void loop() {
  arm.write(millis() % 1000 < 500 ? 45 : 135);
}
