// Copies the player into his record and back. Main thread.
#pragma once

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

class PlayerDataReaderController {
 public:
  PlayerDataReaderController(IServiceLocator& container, ClientPlayerController& player)
      : _container(container), _player(player) {}

  // What makes no sense in the record is left out: whatever it holds, the player can play.
  void ReadPlayerData();
  void WritePlayerData();  // not while he is on his way through a portal

 private:
  void ReadItems();
  void ReadStats();
  void ReadEffects();
  void ReportDownload();  // of a shared world, at the first visit
  void WriteItems();
  void WritePets();

  IServiceLocator& _container;
  ClientPlayerController& _player;
};

}  // namespace Qel::Quarvo
