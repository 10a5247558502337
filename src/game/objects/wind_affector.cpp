#include "game/objects/wind_affector.h"

#include "core/maths/scalar.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "effects/world/affectors.h"
#include "entity/core/entity_class.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
// Payloads of messages between machines: the layouts can't change.
struct WindState
{
    Vector3 mWind;
};
struct WindCreation
{
    f32 mGustStrength = 0;
    Vector3 mWind;
    NameHash mBlueprint = 0;
};
static_assert(sizeof(WindState) == 12 && sizeof(WindCreation) == 20);
}

static WindAffector *sWind;
static WindAffectorClient *sClient;

WindAffector::WindAffector(EntityId id) : BaseEntity(kClass, id), mRandom(GetThreadRandom())
{
    sWind = this;
}

WindAffector::~WindAffector()
{
    sWind = sWind == this ? nullptr : sWind;
}

void WindAffector::ApplyBlueprint(const Blueprint &blueprint)
{
    const Blueprint &wind = *FindWindBlueprint(mBlueprintCategory, &blueprint);
    const f32 mean = GetBlueprintFloat(&wind, WindAttribute::kMeanStrength, 0);
    const f32 deviation = GetBlueprintFloat(&wind, WindAttribute::kDeviation, 0);
    mSettings = {.mLeast = mean - deviation,
                 .mMost = mean + deviation,
                 .mGust = GetBlueprintFloat(&wind, WindAttribute::kGustStrength, 0),
                 .mGustInterval = GetBlueprintFloat(&wind, WindAttribute::kGustInterval, 0),
                 .mGustChance = GetBlueprintFloat(&wind, WindAttribute::kGustChance, 0),
                 .mGustHoldMin = GetBlueprintFloat(&wind, WindAttribute::kGustHoldMin, 0),
                 .mGustHoldMax = GetBlueprintFloat(&wind, WindAttribute::kGustHoldMax, 0)};
}

void WindAffector::SetStrength(f32 strength)
{
    mStrength = strength;
    mWind = Normalised(mDirection) * strength;
}

void WindAffector::ReapplyState()
{
    BaseEntity::ReapplyState();
    SetStrength(RandomFloatInRange(mRandom, mSettings.mLeast, mSettings.mMost));
}

void WindAffector::StartChange(f32 target, f32 duration, f32 left)
{
    mFrom = mStrength;
    mTarget = target;
    mChangeTime = duration;
    mChangeLeft = left;
}

void WindAffector::ChooseChange()
{
    const f32 now = static_cast<f32>(gFrameTimer.mGameClock);
    if (now > mGustTime + mSettings.mGustInterval)
    {
        mGustTime = now;
        mIsGusting = RandomUnitFloat(mRandom) < mSettings.mGustChance;
    }
    constexpr f32 kGustRise = 0.5f, kStep = 0.1f; // it begins with a step
    if (mIsGusting)
    {
        StartChange(RandomFloatInRange(mRandom, mSettings.mMost, std::max(mSettings.mMost, mSettings.mGust)),
                    kGustRise,
                    kGustRise - kStep);
        return;
    }
    const f32 duration = RandomFloatInRange(mRandom, 2, 5);
    StartChange(RandomFloatInRange(mRandom, mSettings.mLeast, mSettings.mMost), duration, duration - kStep);
}

void WindAffector::Update()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (mChangeLeft > 0)
    {
        mChangeLeft = std::max(mChangeLeft - time, 0.0f);
        SetStrength(BlendValue(mFrom, mTarget, ClampToUnit(1 - mChangeLeft / mChangeTime)));
        if (mChangeLeft == 0)
        {
            mHoldLeft = mIsGusting ? RandomFloatInRange(mRandom, mSettings.mGustHoldMin, mSettings.mGustHoldMax)
                                   : RandomFloatInRange(mRandom, 1, 10);
            mIsGusting = false;
        }
    }
    else if (mHoldLeft > 0)
    {
        mHoldLeft -= time;
    }
    else
    {
        ChooseChange();
    }
}

void WindAffector::ReplicateState(EntityId player, bool reliable)
{
    const WindCreation creation = {mSettings.mGust, mWind, mBlueprintName};
    MemoryStream &data = GetScratchStream();
    WriteStreamBytes(data, sizeof(creation), &creation);
    SendCreationData(*this, data, player, reliable);
}

void WindAffector::SendState()
{
    constexpr f32 kFelt = 0.1f, kLongest = 1; // metres a second, seconds
    const f32 now = static_cast<f32>(gFrameTimer.mGameClock);
    if (Length3(mWind - mSentWind) < kFelt && std::abs(now - mSentTime) < kLongest)
    {
        return;
    }
    mSentWind = mWind;
    mSentTime = now;
    SendEntityMessage(
        *this, CreateEntityMessage(MessageId::ClassState, WindState{mWind}, GetClassId()), ToClientObjects);
}

void WindAffector::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    BaseEntity::TransferFields(fields);
    fields.If(version == 2, mDirection);
}

// Client half

WindAffectorClient::WindAffectorClient(EntityId id)
    : ClientObject(WindAffector::kClass, id), mWindIndex(AllocateWindAffector())
{
    mBlueprintCategory = kWindCategory;
    sClient = this;
}

WindAffectorClient::~WindAffectorClient()
{
    FreeWindAffector(mWindIndex);
    sClient = sClient == this ? nullptr : sClient;
}

bool WindAffectorClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::ClassState && message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    if (message.mTimeStamp < mNewest)
    {
        return true;
    }
    mNewest = message.mTimeStamp;
    if (message.mId == MessageId::ClassState)
    {
        if (const auto *state = message.GetPayload<WindState>())
        {
            SetWindVector(mWindIndex, state->mWind);
        }
    }
    else if (const auto *creation = message.GetPayload<WindCreation>())
    {
        SetWindVector(mWindIndex, creation->mWind);
        mBlueprintName = creation->mBlueprint;
        ConfigureWindFromBlueprint(mWindIndex, mBlueprintCategory, mBlueprintName, creation->mWind);
    }
    return true;
}

/// Reuses the existing instance for a level's second record.
static BaseEntity *CreateWind(EntityId id)
{
    return sWind && !sWind->IsMarkedForDestroy() ? sWind : CreateEntity<WindAffector>(id);
}

static ClientObject *CreateWindClient(const EntityMessage &message)
{
    return sClient && !sClient->IsMarkedForDestroy() ? nullptr : CreateClientFromMessage<WindAffectorClient>(message);
}

extern const EntityClass DRAVIK2_ENTITYCLASS_AFFECTOR_WIND = {
    .mId = WindAffector::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_AFFECTOR_WIND",
    .mCreate = CreateWind,
    .mOnCreate = CreateWindClient,
};
}
