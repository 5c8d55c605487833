// A crowded town: houses with doors, fields, food that lies about, villagers of all professions, and by night zombies.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunTown(const CommandLine& line);

}  // namespace Qel::Quarvo
