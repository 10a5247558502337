#include "game/objects/ghost_image.h"

#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "game/objects/object_effect.h"
#include "render/core/view.h"
#include "render/models/model_instance.h"

namespace Kovra
{
GhostImage::GhostImage(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

void GhostImage::Show(EntityId source, const Vector3 &position, const Quaternion &rotation)
{
    mState = {.mIsVisible = 1, .mSource = source, .mRotation = rotation, .mPosition = position};
    SendState();
}

void GhostImage::Hide()
{
    mState.mIsVisible = 0;
    SendState();
}

bool GhostImage::GetPosition(Vector3 &outPosition) const
{
    outPosition = mState.mPosition;
    return true;
}

void GhostImage::ReplicateState(EntityId, bool)
{
    SendState();
}

void GhostImage::SendState()
{
    SendEntityMessage(*this, CreateEntityMessage(MessageId::ClassState, mState, GetClassId()), ToClientObjects);
}

// Client half

GhostImageClient::~GhostImageClient()
{
    delete mEffect;
    delete mModel;
}

/// Copies the character's model in its current pose, in the materials of the current remap set.
void GhostImageClient::CopySource(EntityId source)
{
    constexpr NameHash kEffect = HashName("Ghost");
    const ActorClient *character = FindActorClient(source);
    if (!character || !character->GetModel())
    {
        return;
    }
    mModel = mModel ? mModel : new (std::nothrow) ModelInstance();
    if (mModel)
    {
        mModel->CopyFrom(*character->GetModel(), true, true);
        mModel->mOwner = GetId();
        mModel->SetMaterialsRemapped(true);
        mEffect = mEffect ? mEffect : ObjectEffect::Create(kEffect, mModel);
    }
}

void GhostImageClient::ApplyState(const GhostImageState &state)
{
    const bool wasShown = mIsShown;
    mIsShown = state.mIsVisible != 0;
    if (mIsShown)
    {
        JoinClientUpdateList();
        if (!wasShown)
        {
            mIsFar = false;
            if (mEffect)
            {
                mEffect->FinishEffectFade();
            }
        }
        CopySource(state.mSource);
        SetTransform(state.mPosition, MatrixFromQuaternion(state.mRotation));
    }
    else if (wasShown && mIsFar && mEffect)
    {
        mEffect->FadeEffectIn(1, true);
    }
}

bool GhostImageClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::ClassState)
    {
        return PlacedClientObject::HandleMessage(message);
    }
    if (const auto *state = message.GetPayload<GhostImageState>())
    {
        ApplyState(*state);
    }
    return true;
}

static bool IsFarFromPlayers(const Vector3 &place)
{
    constexpr f32 kFromPlayers = 2, kFromCamera = 5; // metres
    const RenderView &view = GetCurrentView();
    for (const ActorClient *character : GetActorClients())
    {
        if (character->GetPlayerId() != kNoEntity && Length3(character->GetPosition() - place) <= kFromPlayers)
        {
            return false;
        }
    }
    return Length3(view.mPosition - place) * view.mLodFactor > kFromCamera;
}

void GhostImageClient::SetFar(bool isFar)
{
    constexpr f32 kSpeed = 8;
    if (isFar != mIsFar && mEffect)
    {
        isFar ? mEffect->FadeEffectOut(kSpeed, false) : mEffect->FadeEffectIn(kSpeed, false);
    }
    mIsFar = isFar;
}

void GhostImageClient::Update()
{
    if (mIsShown && mModel)
    {
        mModel->GetModelPose(ModelInstance::kFrameTime, false);
        SetFar(IsFarFromPlayers(GetPosition()));
    }
    if (mEffect)
    {
        mEffect->StepEffectEmitter(gFrameTimer.mScaledFrameTime);
    }
    if (!mIsShown && !IsDrawn())
    {
        LeaveClientUpdateList();
    }
}

bool GhostImageClient::IsDrawn() const
{
    const bool isThere = (mIsShown && mIsFar) || (mEffect && mEffect->IsEffectShowing());
    return mModel && isThere && !IsHidden() && !(mEffect && mEffect->HidesModel());
}

void GhostImageClient::UpdatePose()
{
    if (!IsDrawn() || !GetLocalPlayer() || IsBulletCamActive())
    {
        return;
    }
    const bool isChanging = mEffect && mEffect->IsEffectShowing();
    if (isChanging)
    {
        PushDrawHook(*mEffect);
    }
    mModel->SetModelTransform(GetPosition(), GetOrientation());
    mModel->UpdateModelInstance();
    if (isChanging)
    {
        PopDrawHook();
    }
}

void GhostImageClient::GetBounds(Bounds &outBounds) const
{
    if (mModel)
    {
        mModel->SetModelTransform(GetPosition(), GetOrientation());
        mModel->GetModelBounds(outBounds);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_GHOSTIMAGE = {
    .mId = GhostImage::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_GHOSTIMAGE",
    .mCreate = CreateEntity<GhostImage>,
    .mOnState = CreateClientFromMessage<GhostImageClient, EntityMessage>,
};
}
