/*
 * Stores a begun quest with the progress of its conditions. Both directions name the fields in the
 * same order, as nothing in the record labels them.
 */
#include "persistence/records/QuestSerializer.h"

#include "persistence/records/Lists.h"

namespace Qel::Quarvo::QuestSerializer {

using namespace KitloCore;

namespace {

constexpr int16_t VERSION = 1;  // written, but ignored when it is read

}  // namespace

void Serialize(ByteWriter& out, const QuestData& quest) {
  out(VERSION, quest.Id, quest.ActivationTick);
  WriteList(out, quest.ConditionDatas, [](ByteWriter& to, const ConditionData& c) {
    to(c.ConditionType, c.CurrentProgress, c.RequiredProgress, c.FinishBlockPos, c.FinishChunkPos);
  });
}

QuestData Deserialize(ByteReader& in) {
  QuestData quest;
  // These two bytes must still be passed over, or the id would start with them.
  in.Skip(sizeof(VERSION));
  in(quest.Id, quest.ActivationTick);
  quest.ConditionDatas = ReadList(in, 32, [](ByteReader& from) {
    ConditionData c;
    from(c.ConditionType, c.CurrentProgress, c.RequiredProgress, c.FinishBlockPos, c.FinishChunkPos);
    return c;
  });
  return quest;
}

}  // namespace Qel::Quarvo::QuestSerializer
