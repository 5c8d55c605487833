#include "app/Program.h"
#include "shell/Game.h"

int main(int argumentCount, char** arguments) {
  return Qel::Quarvo::RunProgram(argumentCount, arguments, [](const Qel::Quarvo::CommandLine& line) {
    Qel::Quarvo::Program program(line);
    Qel::Quarvo::Game game(program.App(), {.Device = line.Device, .RenderDistance = line.RenderDistance});
    game.Start();
    return program.Run();
  });
}
