// What is known about the machine. Tests and configuration replace the record. Main thread, except IsOnline().
#pragma once
#include <cstdint>
#include <string>

#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/platform/PixelSize.h"

namespace Qel::Engine {

struct DeviceInfo {
  PixelSize Screen{1280, 720};
  float PixelsPerInch = 96;
  Rect SafeArea;  // in pixels, free of notches and rounded corners
  int SystemMemoryMb = 0;
  int GraphicsMemoryMb = 4096;  // when unknown
  std::string Processor;
  int Cores = 1;
  std::string Model, System, Graphics;
  std::string Language;  // such as en-GB
  std::string PackageId;
};

namespace Device {

const DeviceInfo& Info();
void Replace(DeviceInfo info);
void Detect();  // reads processor, memory, system and language; the screen follows the window

int64_t ProcessMemoryBytes();
int64_t GivenOutBytes();  // of these, what the program has asked the allocator for, and not returned

bool IsOnline();  // a network other than the machine itself; any thread
void SetNetworkUse(bool isAllowed);
bool IsNetworkAllowed();
void CheckOnline();  // raises OnlineChanged; the application calls it every few seconds
extern Event<bool> OnlineChanged;

}  // namespace Device

}  // namespace Qel::Engine
