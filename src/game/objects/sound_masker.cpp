#include "game/objects/sound_masker.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
void SoundMasker::TransferFields(RecordFields &fields) const
{
    Node::TransferFields(fields);
    if (fields.Value(0u) == 0)
    {
        fields(mVolume, mValue, mFlag, mScale, mSource, mExtra);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_SOUNDMASKER = {
    .mId = SoundMasker::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_SOUNDMASKER",
    .mCreate = CreateEntity<SoundMasker>,
};
}
