#pragma once

// The wind of a level, in addition to its steady breeze. It has one direction, varies in strength, and gusts now and
// then. Its blueprint sets the strengths. A level has at most one.

#include "core/maths/random.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
inline constexpr NameHash kWindCategory = 0x0037B008; // of its blueprint

namespace WindAttribute
{
// Metres a second.
inline constexpr NameHash kMeanStrength = 0x6F74298E;
inline constexpr NameHash kDeviation = 0x04429818;
inline constexpr NameHash kGustStrength = 0xE5121CF4; // at most
// Seconds.
inline constexpr NameHash kGustInterval = 0x32FF3D94;
inline constexpr NameHash kGustHoldMin = 0xFCF461B5;
inline constexpr NameHash kGustHoldMax = 0x3F2455C7;
inline constexpr NameHash kGustChance = 0xB6135906; // after each interval
}

class WindAffector final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x8012;

    explicit WindAffector(EntityId id);
    ~WindAffector() override;

    const Vector3 &GetWind() const { return mWind; }
    f32 GetStrength() const { return mStrength; }

    bool IsSaved() const override { return true; }
    bool HasClientClass() const override { return true; }
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void ReapplyState() override;
    void Update() override;
    void ReplicateState(EntityId player, bool reliable) override;
    void SendState() override;
    void TransferFields(RecordFields &fields) const override;

    Vector3 mDirection;

private:
    struct Settings
    {
        f32 mLeast = 0, mMost = 0;
        f32 mGust = 0, mGustInterval = 0, mGustChance = 0;
        f32 mGustHoldMin = 0, mGustHoldMax = 0;
    };

    void StartChange(f32 target, f32 duration, f32 left);
    void ChooseChange();
    void SetStrength(f32 strength);

    Settings mSettings;
    RandomState mRandom; // separate: the wind mustn't affect the game's random numbers
    Vector3 mWind;
    Vector3 mSentWind;
    f32 mSentTime = -1e9f; // game clock
    f32 mStrength = 0;
    f32 mFrom = 0, mTarget = 0; // of the current change
    f32 mChangeTime = 0, mChangeLeft = 0;
    f32 mHoldLeft = 0;
    f32 mGustTime = 0; // game clock, when a gust was last possible
    bool mIsGusting = false;
};

/// Client half: applies the wind to particles and bullets.
class WindAffectorClient final : public ClientObject
{
public:
    explicit WindAffectorClient(EntityId id);
    ~WindAffectorClient() override;

    bool HandleMessage(const EntityMessage &message) override;

private:
    i32 mWindIndex;
    f32 mNewest = 0; // time stamp
};
}
