#include "app/Program.h"

int main(int argumentCount, char** arguments) {
  return Qel::Quarvo::RunProgram(argumentCount, arguments, [](const Qel::Quarvo::CommandLine& line) {
    Qel::Quarvo::Program program(line);
    return program.Run();
  });
}
