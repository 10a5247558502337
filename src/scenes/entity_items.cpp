// Sounds, effects and lights of the level that somebody of a scene carries.

#include "audio/space/phonons.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/effects/sound_controller.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "scenes/cutscene_character.h"
#include "scenes/track_items.h"

namespace Kovra
{
static Phonon *FindCarriedPhonon(EntityId id)
{
    const ClientObject *client = FindClientObject(id);
    return client && client->GetClassId() == SoundController::kClass
               ? FindPhonon(static_cast<const SoundControllerClient *>(client)->GetPhonon())
               : nullptr;
}

/// The host switches it for all machines, also for players who join later, and for checkpoints.
static void SendSwitch(EntityId id, u16 classId, bool isOn)
{
    EntityMessage *message =
        RunsEntities() ? CreateEntityMessage(isOn ? MessageId::Activate : MessageId::Deactivate, 0, classId) : nullptr;
    if (message)
    {
        message->mAddress = id;
        message->mSecondId = GetLocalMachineId();
        PostEntityMessage(message);
    }
}

void SwitchCutsceneEntity(EntityId id, u16 classId, bool isOn)
{
    Phonon *phonon = nullptr;
    switch (classId)
    {
    case SoundController::kClass:
        phonon = FindCarriedPhonon(id);
        if (phonon)
        {
            isOn ? PlayPhononOnce(*phonon) : SetPhononInactive(*phonon);
        }
        break;
    case PfxEffect::kClass:
    case DynamicLight::kClass:
        SendSwitch(id, classId, isOn);
        break;
    default:
        break;
    }
}

bool MoveCutsceneEntity(EntityId id, u16 classId, const Vector3 &position, const Matrix3 &orientation, bool isFirst)
{
    switch (classId)
    {
    case SoundController::kClass:
        if (Phonon *phonon = FindCarriedPhonon(id))
        {
            SetPhononPosition(*phonon, position);
        }
        return true;
    case PfxEffect::kClass:
        MovePfxEffect(id, position, orientation, !isFirst);
        return true;
    case DynamicLight::kClass:
        MoveDynamicLight(id, position, orientation);
        return true;
    default:
        return false;
    }
}

/// While a light is off it has no client half, and guests only hear of it when the host has switched it on.
void CutsceneEntityItem::FindClass()
{
    const EntityObject *entity = FindClientObject(mEntity);
    entity = entity ? entity : FindEntity(mEntity);
    mClass = entity ? entity->GetClassId() : 0;
}

void CutsceneEntityItem::Begin()
{
    FindClass();
    CutsceneTrackItem::Begin();
}

void CutsceneEntityItem::Step()
{
    if (mClass == 0)
    {
        FindClass();
    }
    FollowEntityBone();
}

void CutsceneEntityItem::OnActiveChanged()
{
    if (!mOwner.mScene.mChangesLevel)
    {
        return;
    }
    SwitchCutsceneEntity(mEntity, mClass, mIsActive);
    mHasMoved = false;
    FollowEntityBone();
}

/// Asks where the entity is, because its state from the host puts it back to its own place.
void CutsceneEntityItem::FollowEntityBone()
{
    constexpr f32 kLeastWay = 0.001f; // metres
    const ClientObject *client = mIsActive ? FindClientObject(mEntity) : nullptr;
    ModelPlace place;
    Vector3 now;
    if (!client || !FindPlace(place) ||
        (mHasMoved && client->GetPosition(now) && Length3(place.mPosition - now) < kLeastWay))
    {
        return;
    }
    MoveCutsceneEntity(mEntity, mClass, place.mPosition, place.mOrientation, !mHasMoved);
    mHasMoved = true;
}

void CutsceneEntityItem::TransferFields(SceneFields &fields) const
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mEntity);
}
}
