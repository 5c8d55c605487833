// What the online services say of a blueprint, inside its file. Any thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "services/SharedInfo.h"

namespace Qel::Quarvo::SharedInfoRecord {

void Write(ByteWriter& out, const ClientSharedBlueprintInfo* info);  // null: an empty record
ClientSharedBlueprintInfo Read(ByteReader& in);

}  // namespace Qel::Quarvo::SharedInfoRecord
