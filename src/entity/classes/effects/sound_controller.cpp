#include "entity/classes/effects/sound_controller.h"

#include "audio/space/phonons.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
static void SwitchPhonon(u32 guid, bool isOn)
{
    if (Phonon *phonon = FindPhonon(guid))
    {
        isOn ? SetPhononActive(*phonon) : SetPhononInactive(*phonon);
    }
}

static Vector3 GetPhononPosition(u32 guid)
{
    const Phonon *phonon = FindPhonon(guid);
    return phonon ? phonon->mPosition : Vector3();
}

SoundController::SoundController(EntityId id) : LogicBlock(kClass, id)
{
    SetUpdateListExcluded(true);
}

/// Its client halves hear of it before it changes: they stay, whatever its state is.
bool SoundController::HandleMessage(const EntityMessage &message)
{
    if (IsMarkedForDestroy() || IsWorldBeingTornDown())
    {
        return true;
    }
    switch (message.mId)
    {
    case MessageId::Activate:
    case MessageId::Deactivate:
        mWasSwitched = true;
        SendToClientObjects(*this, message.mId);
        SetEntityEnabled(message.mId == MessageId::Activate);
        return true;
    case MessageId::Trigger:
        if (!IsEntityLive(*this))
        {
            SetEntityEnabled(true);
        }
        SendToClientObjects(*this, MessageId::Trigger);
        return true;
    default:
        return LogicBlock::HandleMessage(message);
    }
}

void SoundController::OnDestroy()
{
    DestroyEntityAndNotify(*this);
}

void SoundController::ReplicateState(EntityId player, bool reliable)
{
    if (!IsActive() && !mWasSwitched)
    {
        return;
    }
    MemoryStream &data = GetScratchStream();
    WriteStreamU8(data, mOwnState);
    WriteStreamU8(data, mOuterState);
    WriteStreamU32(data, mPhonon);
    WriteStreamVector3(data, GetPhononPosition(mPhonon));
    SendCreationData(*this, data, player, reliable);
}

void SoundController::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    const u32 version = fields.Value(1u);
    fields(mPhonon);
    const Vector3 place = version > 0 ? fields.Value(GetPhononPosition(mPhonon)) : Vector3();
    fields.Set(mWasSwitched, IsReadingSavedState());
    Phonon *phonon = fields.IsReading() && version > 0 && IsReadingSavedState() ? FindPhonon(mPhonon) : nullptr;
    if (phonon && !fields.HasFailed())
    {
        SetPhononPosition(*phonon, place); // a scene may have moved it
    }
}

void SoundControllerClient::Read(Stream &stream)
{
    SoundController entity(kReaderId);
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    mPhonon = entity.mPhonon;
    SwitchPhonon(mPhonon, mOwnState == Enabled);
}

bool SoundControllerClient::HandleMessage(const EntityMessage &message)
{
    Phonon *phonon = FindPhonon(mPhonon);
    switch (message.mId)
    {
    case MessageId::Activate:
    case MessageId::Deactivate:
        SwitchPhonon(mPhonon, message.mId == MessageId::Activate);
        return true;
    case MessageId::Trigger:
        if (phonon)
        {
            PlayPhononOnce(*phonon);
        }
        return true;
    case MessageId::CreateClient:
    {
        MemoryStream stream(message.mPayload, message.mPayloadSize);
        const u8 own = ReadStreamU8(stream), outer = ReadStreamU8(stream);
        const u32 guid = ReadStreamU32(stream);
        const Vector3 position = ReadVector3(stream);
        if (stream.HasFailed())
        {
            return true;
        }
        mPhonon = guid;
        mOwnState = u8((own & (outer | ~Enabled)) | (outer & Frozen));
        if (phonon = FindPhonon(guid); phonon)
        {
            SetPhononPosition(*phonon, position);
            phonon->mIsPlayRequested &= RunsEntities(); // what others heard before he came is over
        }
        SwitchPhonon(guid, mOwnState == Enabled);
        return true;
    }
    default:
        return ClientObject::HandleMessage(message);
    }
}

extern const EntityClass KovraEntityClass_SoundController = {
    .mId = SoundController::kClass,
    .mName = "KovraEntityClass_SoundController",
    .mCreate = CreateEntity<SoundController>,
    .mOnCreate = CreateClientFromMessage<SoundControllerClient, EntityMessage>,
    .mCreateWithData = CreateClientWithData<SoundControllerClient>,
};
}
