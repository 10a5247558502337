#include "entity/classes/effects/texture_anim_control.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/message_router.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
TextureAnimControl::TextureAnimControl(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    AddToSyncTable(*this, false);
}

void TextureAnimControl::ReapplyState()
{
    BaseEntity::ReapplyState();
    SendState();
}

void TextureAnimControl::SendState()
{
    constexpr f32 kFastest = 327; // in either direction
    if (mAnimation == 0)
    {
        return;
    }
    const TextureAnimationPayload state{
        .mAnimation = mAnimation,
        .mSpeed = static_cast<i16>(std::lround(std::clamp(mSpeed, -kFastest, kFastest) * 100)),
        .mSequence = static_cast<u8>(mTrack),
    };
    SendEntityMessage(*this, CreateEntityMessage(MessageId::SetTextureAnimation, state, kClass), ToAllMachines);
}

bool TextureAnimControl::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::SetAnimationClock)
    {
        return BaseEntity::HandleMessage(message);
    }
    if (const auto *clock = message.GetPayload<AnimationClockPayload>())
    {
        mTrack = clock->mChanges & 1 ? clock->mCycle : mTrack;
        mSpeed = clock->mChanges & 2 && std::isfinite(clock->mSpeed) ? clock->mSpeed : mSpeed;
        SendState();
    }
    return true;
}

void TextureAnimControl::TransferFields(RecordFields &fields) const
{
    if (fields.Value(1u) > 0)
    {
        BaseEntity::TransferFields(fields);
    }
    fields(mAnimation, mTrack, mSpeed);
}

extern const EntityClass KovraEntityClass_EnvTextureAnimControl = {
    .mId = TextureAnimControl::kClass,
    .mName = "KovraEntityClass_EnvTextureAnimControl",
    .mCreate = CreateEntity<TextureAnimControl>,
};
}
