// Copies the player into his record and back. Main thread.
#pragma once

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

class PlayerDataReaderController {
 public:
  PlayerDataReaderController(IServiceLocator& container, ClientPlayerController& player)
      : _container(container), _player(player) {}

  // Replaces senseless values of the record with usable ones, so that the player can always play.
  void ReadPlayerData();
  void WritePlayerData();  // does nothing while the player goes through a portal

 private:
  void ReadItems();
  void ReadNinthSlot();  // of a guest
  void ReadStats();
  void ReportDownload();  // reports the first visit to a downloaded world
  void WriteItems();
  void WriteNinthSlot() const;
  void WritePets();

  IServiceLocator& _container;
  ClientPlayerController& _player;
};

}  // namespace Qel::Quarvo
