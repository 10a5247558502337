// Which of the shots that a blueprint lists is played, and with which stages. What is worth more has more to choose
// from. A choice that can't play the bullet's path is tried from its other side, then another one at half the score.

#include "core/maths/random.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "game/cameras/bulletcam/bullet_cam_frequency.h"
#include "game/cameras/bulletcam/bullet_cam_shot.h"
#include "game/moves/player/player_object.h"
#include "resources/blueprints/blueprint_queries.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
/// Whether it has nothing to show without parts of the victim.
static bool NeedsVictimParts(NameHash preset)
{
    const Blueprint *phase = preset ? FindBlueprint(kPhaseCategory, preset) : nullptr;
    return GetBlueprintBool(phase, HashName("Victim.ShowParts"), false) &&
           !GetBlueprintBool(phase, HashName("Victim.PartsOptional"), false);
}

/// One entry of a list of the shot, by chance. 0: none.
static NameHash PickStagePreset(const Blueprint *shot, const char *list, f32 score, bool hasParts)
{
    constexpr u32 kMost = 30;
    constexpr f32 kAny = 1e30f;
    struct Entry
    {
        NameHash mPreset;
        f32 mWeight;
    } entries[kMost];
    u32 count = 0;
    f32 total = 0;
    const PlayerObject *player = GetLocalPlayer();
    const f32 bonus = player ? player->mBulletCamFrequency.GetChooserBonus() : 0;
    EnumerateIndexedAttributes(shot,
                               HashName(list),
                               2,
                               [&](u32, NameHash name, const AttributeValue &value)
                               {
                                   const auto read = [&](const char *attribute, f32 otherwise)
                                   { return GetBlueprintFloat(shot, HashNameContinue(name, attribute), otherwise); };
                                   f32 least = read(".MinScore", 0), most = read(".MaxScore", kAny);
                                   least += least > 0 ? bonus : 0;
                                   most += most > 0 ? bonus : 0;
                                   if (count < kMost && least <= score && score <= most &&
                                       (hasParts || !NeedsVictimParts(value.mHash)))
                                   {
                                       entries[count] = {value.mHash, read(".Weight", 1)};
                                       total += entries[count++].mWeight;
                                   }
                                   return true;
                               });
    f32 draw = RandomUnitFloat() * total;
    for (u32 i = 0; i < count && total > 0; ++i)
    {
        if (draw <= entries[i].mWeight)
        {
            return entries[i].mPreset;
        }
        draw -= entries[i].mWeight;
    }
    return 0;
}

void BulletCam::AddStage(const StagePresets &presets, const Blueprint *preset)
{
    BulletCamShot *stage = CreateBulletCamStage(preset, *this);
    if (!stage || (mRicochetCount > 0 && !stage->AllowsRicochet()))
    {
        delete stage;
        return;
    }
    stage->Init(presets);
    mStages[mStageCount++] = stage;
}

/// From the presets that were picked. False when they can't show this path.
bool BulletCam::BuildStages()
{
    DeleteStages();
    StagePresets presets = {FindBlueprint(kPhaseCategory, mStartUpPreset),
                            FindBlueprint(kPhaseCategory, mTravelPreset),
                            FindBlueprint(kPhaseCategory, mHitPreset)};
    if (GetBlueprintBool(presets.mTravel, PhaseAttribute::kIsLast, false))
    {
        presets.mHit = nullptr;
        mHitPreset = 0;
    }
    AddStage(presets, presets.mStartUp);
    const bool hasStartUp = mStageCount > 0;
    mWeaponClip = hasStartUp ? GetBlueprintInt(presets.mStartUp, PhaseAttribute::kWeaponClip, 0) : 0;
    mOutroTime = 0;
    for (const Blueprint *preset : {presets.mTravel, presets.mHit})
    {
        const u32 before = mStageCount;
        AddStage(presets, preset);
        if (mStageCount > before)
        {
            mOutroTime = GetBlueprintFloat(preset, PhaseAttribute::kOutroTime, 0);
            mOutroSound = GetBlueprintInt(preset, HashName("Sound.Outro"), 0);
        }
    }
    for (u32 i = 0; i < mStageCount; ++i)
    {
        mStages[i]->Link(i > 0 ? mStages[i - 1] : nullptr, i + 1 < mStageCount ? mStages[i + 1] : nullptr);
    }
    bool dropsFirst = false;
    for (u32 i = 0; i < mStageCount; ++i)
    {
        if (!mStages[i]->BuildPath())
        {
            dropsFirst = i == 0 && hasStartUp && mStageCount > 1;
            if (!dropsFirst)
            {
                return false;
            }
        }
    }
    if (dropsFirst) // a beginning that can't be shown is left out
    {
        delete mStages[0];
        mWeaponClip = 0;
        --mStageCount;
        for (u32 i = 0; i < mStageCount; ++i)
        {
            mStages[i] = mStages[i + 1];
        }
        mStages[mStageCount] = nullptr;
        mStages[0]->Link(nullptr, mStageCount > 1 ? mStages[1] : nullptr);
    }
    return mStageCount > 0;
}

/// To the other side of the line of flight.
void BulletCam::Mirror()
{
    const Matrix3 flight = MatrixFromDirection(mBulletDirection);
    Vector3 side = ToLocal(flight, mSideDirection);
    side.x = -side.x;
    mSideDirection = ToWorld(flight, side);
    mVictimView.Mirror(flight);
    mIsMirrored = !mIsMirrored;
}

bool BulletCam::ChooseStages(const Blueprint &shot, f32 score)
{
    const bool hasParts = mVictimView.GetParts().mCount > 0;
    mStartUpPreset = PickStagePreset(&shot, "StartUp.", score, hasParts);
    mTravelPreset = PickStagePreset(&shot, "Travel.", score, hasParts);
    mHitPreset = PickStagePreset(&shot, "Hit.", score, hasParts);
    for (u32 side = 0; side < 2; ++side)
    {
        if (BuildStages())
        {
            return true;
        }
        Mirror();
    }
    return false;
}

bool BulletCam::ChooseShot(const Blueprint &blueprint, f32 &score)
{
    constexpr u32 kTries = 3;
    const NameHash list = HashName("Sequence.");
    const u32 count = CountIndexedBlueprintAttributes(&blueprint, list, 2);
    for (u32 i = 0; i < kTries && count > 0; ++i)
    {
        const u32 index = static_cast<u32>(RandomIntInRange(1, static_cast<i32>(count)));
        const NameHash name = GetBlueprintInt(&blueprint, GetIndexedAttributeName(list, index, 2), 0);
        const Blueprint *shot = FindBlueprint(kBulletCamCategory, name);
        if (shot && ChooseStages(*shot, score))
        {
            return true;
        }
        score *= shot ? 0.5f : 1;
    }
    return false;
}
}
