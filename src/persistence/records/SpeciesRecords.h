// What single kinds of entities add to their records: health, age, an owner, bargains, a cart's load. Any thread, but
// for what makes items: armour and loads.
#pragma once

#include "persistence/records/BaseSafeEntitySerializer.h"

namespace Qel::Quarvo {

const IEntitySerializer* FindSpeciesSerializer(EntityId id);  // null: the kind adds nothing
void ReadBargains(ByteReader& in, EntityData& trader);        // those that are over, for now or for good

}  // namespace Qel::Quarvo
