// Each press of a button on pin 2 switches the built-in LED.
#include <Debounce.h>

Debounce button(2);

void setup() {
  button.begin();
  pinMode(LED_BUILTIN, OUTPUT);
}

void loop() {
  if (button.wasPressed()) digitalWrite(LED_BUILTIN, !digitalRead(LED_BUILTIN));
}
