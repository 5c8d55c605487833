/*
 * Starts the program from its command line: it makes the program, the game and the automatic play
 * in this order, runs frames until the end and gives the exit code. They are destroyed in reverse,
 * so the game still has its application while it closes.
 */
#include "app/AutoPlay.h"
#include "app/Game.h"
#include "app/Program.h"
#include "app/ServiceLocator.h"
#include "engine/platform/ports/SystemPorts.h"
#include "shell/UnfinishedFeatures.h"
#include "ui/online/AdSimulator.h"

int main(int argumentCount, char** arguments) {
  return Qel::Quarvo::RunProgram(argumentCount, arguments, [](const Qel::Quarvo::CommandLine& line) {
    Qel::Quarvo::UnfinishedFeatures::TutorialEnabled = line.HasTutorial;
    Qel::Quarvo::Program program(line);
    const bool hasPlayer = line.Application.Picture == Qel::Engine::ApplicationOptions::Output::Window;
    if (line.HasAdverts) program.App().Ports().Ads = std::make_shared<Qel::Quarvo::AdSimulator>();
    Qel::Quarvo::Game game(program.App(), {.Device = line.Device,
                                           .RenderDistance = line.RenderDistance,
                                           .HasPlayer = hasPlayer,
                                           .Server = line.Server,
                                           .Relay = line.Relay,
                                           .Rounds = line.Rounds});
    Qel::Quarvo::AutoPlay play(program, game, line);
    game.Start();
    const int result = program.Run();
    // Asked while the game still exists. Lost changes turn even a good result into 1, so that
    // scripts notice them.
    return game.Locator().HasLostChanges() ? 1 : result;
  });
}
