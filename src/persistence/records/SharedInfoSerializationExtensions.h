// What the online services say of a blueprint, inside its file. Any thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "shell/records/SharedInfo.h"

namespace Qel::Quarvo::SharedInfoSerializationExtensions {

// Categories come from the services with a number before them, which `info` loses here. Null: an empty record.
void ToByteArray(ByteWriter& out, ClientSharedBlueprintInfo* info);
ClientSharedBlueprintInfo FromByteArray(ByteReader& in);

}  // namespace Qel::Quarvo::SharedInfoSerializationExtensions
