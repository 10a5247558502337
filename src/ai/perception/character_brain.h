#pragma once

// What a character has seen: it looks at everybody of another team, needs a while to be sure of somebody, and remembers
// where he was last.
//
// Each look scores how well somebody is seen, by the cones of its eyes and by how he holds himself. A score above the
// threshold lets a countdown run that ends in certainty.

#include "ai/perception/brain.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
class Actor;

/// From the blueprint of its eyes: where it looks, nested.
struct VisionCone
{
    f32 mRange = 0; // metres
    f32 mSideTangent = 0, mUpTangent = 0, mDownTangent = 0;
    f32 mNearScore = 0, mFarScore = 0;
};

class CharacterPerceptionBrain final : public PerceptionBrain
{
public:
    explicit CharacterPerceptionBrain(CharacterAiController &controller) : mController(controller) {}

    void Load(Stream &stream) override;
    void Save(Stream &stream) const override;
    void Update(f32 step) override;
    void Track(f32 step) override;
    bool HandleMessage(const EntityMessage &message) override;
    void ForgetAllButFocus() override;
    const PerceptionRecord *GetFocusRecord() const override { return FindSeenRecord(mFocus); }
    const PerceptionRecord *FindSeenRecord(EntityId entity) const override;

private:
    struct Look;
    struct Tuning
    {
        f32 mThreshold = 100;   // of the score
        f32 mDoubtLimit = 20;   // of the countdown
        f32 mForgetAge = 1e30f; // seconds
        f32 mMovingBonus = 0;
        f32 mStanding = 0, mCrouched = 0, mProne = 0; // factors of the score
    };

    void ReadEyes();
    void RefreshView();
    Look LookAt(const Actor &other) const;
    f32 Score(const Look &look) const;
    bool IsLineClear(const Look &look) const;
    void Notice(const Look &look);
    /// False: the record goes.
    bool Judge(PerceptionRecord &record, const Look &look);
    void ChooseFocus();

    CharacterAiController &mController;
    DynamicArray<VisionCone> mCones;
    Tuning mTuning;
    u32 mEyesMode = ~0u; // the awareness that they are for
    DynamicArray<PerceptionRecord> mSeen;
    EntityId mFocus = kNoEntity;
    Vector3 mEye;
    Matrix3 mView;
};
}
