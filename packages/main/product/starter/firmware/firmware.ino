// 产品工厂 · 可运行示例
// 电路见项目里的 diagram.json：13 号脚 → 220Ω 电阻 → LED → GND。
// 打开「仿真」标签点「运行」，就能看到 LED 按 1Hz 闪烁；改这里再编译一次，仿真会跑新固件。
void setup() {
  pinMode(13, OUTPUT);
}

void loop() {
  digitalWrite(13, HIGH);
  delay(500);
  digitalWrite(13, LOW);
  delay(500);
}
