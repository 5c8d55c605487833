/*
 * Turns the state of WeatherController into what the player sees and hears. Events and each tenth
 * tick lead to Show, the one place that switches rain, snow, roofs, splashes and sound together.
 * Weather that starts as Automatic is first turned into Rain or Snow by the land, and SetWeather
 * reports the result back. _weatherType is the weather that is on, while Show works out from it
 * what falls at this very place, so the two can differ. _worldEvents lasts from InjectedGame to
 * EjectedGame, _subscriptions as long as this object.
 */
#include "simulation/weather/WeatherViewController.h"

#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/environment/EnvironmentManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Type = KitloCore::WeatherType;

WeatherViewController::WeatherViewController(IServiceLocator& container, IClientPlayerController& player)
    : _container(container),
      _player(player),
      _rain(player, Precipitation::Rain),
      _snow(player, Precipitation::Snow),
      _roofs(container, player),
      _splashes(player, _roofs),
      _lightning(container, player) {
  _subscriptions.Add<&WeatherViewController::OnEjectedGame>(_container.EjectedGame, this);
  _subscriptions.Add<&WeatherViewController::OnInjectedGame>(_container.InjectedGame, this);  // may call at once
}

void WeatherViewController::OnInjectedGame() {
  WeatherController* weather = _container.WeatherController();
  if (!weather) return;
  // Cleared first, so that a second call does not leave the handlers subscribed twice.
  _worldEvents.Clear();
  _worldEvents.Add<&WeatherViewController::OnWeatherEvent>(weather->OnWeatherStart, this);
  _worldEvents.Add<&WeatherViewController::OnWeatherEvent>(weather->OnWeatherEnd, this);
  _worldEvents.Add<&WeatherViewController::OnLightning>(weather->OnLightning, this);
  _worldEvents.Add<&RainSplashes::OnUpdate>(_container.VantorEvents()->OnUpdate, &_splashes);
  _worldEvents.Add<&WeatherViewController::OnTick>(_container.VantorEvents()->OnTick, this);
  _worldEvents.Add<&WeatherViewController::OnWorldBuilded>(_container.World()->WorldBuilded, this);
}

void WeatherViewController::OnEjectedGame() {
  _worldEvents.Clear();
  _weatherType = Type::WaitForEvent;
  // With _weatherType at WaitForEvent, Show switches everything off without asking
  // WeatherController.
  Show();
}

// --- Rain and snow

bool WeatherViewController::IsInUpperWorld() const {
  return _player.PlayerData().DimensionType == DimensionType::Upper;
}
Type WeatherViewController::Falling() const {
  return IsInUpperWorld() ? _container.WeatherController()->Falling(DimensionType::Upper, _player.CurrentPosWorld())
                          : Type::WaitForEvent;
}
bool WeatherViewController::CanRaining() const { return Falling() == Type::Rain; }
bool WeatherViewController::CanSnowing() const { return Falling() == Type::Snow; }

void WeatherViewController::OnWeatherEvent(Type type) {
  if (type == Type::Automatic)
    ChooseWeather();
  else
    SetWeather(type);
}

// In a desert nothing is chosen: the weather stays Automatic, and is chosen as soon as he comes to other land.
void WeatherViewController::ChooseWeather() {
  if (!IsInUpperWorld()) return;
  const bool isFlat = _container.GameData()->WorldData.WorldType == WorldType::Flat;
  const Type type = isFlat ? Type::Rain : Falling();
  if (type != Type::WaitForEvent) SetWeather(type);
}

void WeatherViewController::SetWeather(Type type) {
  _weatherType = type;
  // In a running world this replaces Automatic, and OnTick then stops choosing.
  _container.WeatherController()->SetWeatherType(type);
  Show();
}

// The land around the player is there, at first or anew. The second dimension has no weather.
void WeatherViewController::OnWorldBuilded() {
  const Type type = _container.WeatherController()->WeatherType();
  if (type != Type::WaitForEvent) OnWeatherEvent(IsInUpperWorld() ? type : Type::WaitForEvent);
}

// Shows rain or snow, except under water and in lava. What the player of a creative world has chosen falls everywhere.
void WeatherViewController::Show() {
  const EnvironmentManager* eyes = _player.EnvironmentManager();
  const bool isAny = _weatherType != Type::WaitForEvent && !(eyes && (eyes->IsInWater() || eyes->IsInLava()));
  const bool isChosen = isAny && _container.WeatherController()->WeatherData().CreativeWeatherType == _weatherType;
  // Weather that was not chosen follows the land. If _weatherType is Rain and the player walks
  // into cold land, Falling gives Snow and flakes are shown, while _weatherType stays Rain; in a
  // desert nothing is shown.
  const Type falling = !isAny ? Type::WaitForEvent : isChosen ? _weatherType : Falling();
  // Read before the calls below change it, since the sound is stopped only when rain has just
  // ended.
  const bool wasRaining = _rain.IsActive(), isRaining = falling == Type::Rain;
  _roofs.SetActive(falling != Type::WaitForEvent);
  _rain.SetActive(isRaining);
  _splashes.SetActive(isRaining);
  _snow.SetActive(falling == Type::Snow);
  ISoundManager* sounds = _container.SoundsManager();
  if (!sounds) return;
  if (isRaining)
    sounds->PlayRaining();  // also when it rains already: the sound may have been switched on only now
  else if (wasRaining)
    sounds->StopRaining();
}

void WeatherViewController::OnTick(int64_t tick) {
  constexpr int EVERY = 10, TICKS_TO_GREY = 50;
  // Moves one step a tick towards the wanted value, so the sky greys over 50 ticks and clears as
  // slowly: 25 ticks after the first drop the event carries 0.5. Once the value is reached, the
  // event is no longer raised.
  if (const int wanted = _rain.IsActive() ? TICKS_TO_GREY : 0; _rainy != wanted) {
    _rainy += wanted > _rainy ? 1 : -1;
    OnRainUpdated.Raise(float(_rainy) / TICKS_TO_GREY);
  }
  if (tick % EVERY != 0) return;
  if (_container.WeatherController()->WeatherType() == Type::Automatic) ChooseWeather();
  // Entering water or other land raises no event here, so it is looked up again. What has not
  // changed costs little, as each SetActive returns at once when it is given the value it has.
  Show();
  _rain.UpdatePosition();
  _snow.UpdatePosition();
}

void WeatherViewController::OnLightning(LightningType type, Vector3i worldPos, bool force) {
  // A forced strike is shown in any weather. The others need rain to be on and land around the
  // player on which rain falls.
  if (force || (IsRaining() && CanRaining())) _lightning.ShowLightning(type, worldPos);
}

}  // namespace Qel::Quarvo
