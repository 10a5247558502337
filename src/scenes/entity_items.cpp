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
        SwitchPfxEffect(id, isOn);
        break;
    case DynamicLight::kClass:
        if (EntityMessage *message =
                CreateEntityMessage(isOn ? MessageId::Activate : MessageId::Deactivate, 0, DynamicLight::kClass))
        {
            message->mAddress = id;
            message->mSecondId = GetLocalMachineId();
            PostEntityMessage(message);
        }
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

void CutsceneEntityItem::Begin()
{
    const ClientObject *client = mEntity != kNoEntity ? FindClientObject(mEntity) : nullptr;
    mClass = client ? client->GetClassId() : 0;
    if (client)
    {
        CutsceneTrackItem::Begin();
    }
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

void CutsceneEntityItem::FollowEntityBone()
{
    constexpr f32 kLeastWay = 0.001f; // metres
    ModelPlace place;
    if (!mIsActive || !FindPlace(place) || (mHasMoved && Length3(place.mPosition - mLastPosition) < kLeastWay))
    {
        return;
    }
    MoveCutsceneEntity(mEntity, mClass, place.mPosition, place.mOrientation, !mHasMoved);
    mLastPosition = place.mPosition;
    mHasMoved = true;
}

void CutsceneEntityItem::TransferFields(SceneFields &fields)
{
    CutsceneTrackItem::TransferFields(fields);
    fields(mEntity);
}
}
