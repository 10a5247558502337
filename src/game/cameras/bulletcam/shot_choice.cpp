// Chooses one of the shots that a blueprint lists, and its stages. Higher scores have more to choose from. If a choice
// can't show the bullet's path, it is tried from the other side, then another one at half the score.

#include "core/console/print.h"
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
/// Returns true if the preset has nothing to show without parts of the victim.
static bool NeedsVictimParts(NameHash preset)
{
    const Blueprint *phase = preset ? FindBlueprint(kPhaseCategory, preset) : nullptr;
    return GetBlueprintBool(phase, HashName("Victim.ShowParts"), false) &&
           !GetBlueprintBool(phase, HashName("Victim.PartsOptional"), false);
}

/// Picks a random entry from a list of the shot. Returns its number, from 1, or 0 if there is none.
static u32 PickStagePreset(const Blueprint *shot, const char *list, f32 score, bool hasParts)
{
    constexpr u32 kMost = 30;
    constexpr f32 kAny = 1e30f;
    struct Entry
    {
        u32 mNumber;
        f32 mWeight;
    } entries[kMost];
    u32 count = 0;
    f32 total = 0;
    const PlayerObject *player = GetLocalPlayer();
    const f32 bonus = player ? player->mBulletCamFrequency.GetChooserBonus() : 0;
    EnumerateIndexedAttributes(shot,
                               HashName(list),
                               2,
                               [&](u32 position, NameHash name, const AttributeValue &value)
                               {
                                   const auto read = [&](const char *attribute, f32 otherwise)
                                   { return GetBlueprintFloat(shot, HashNameContinue(name, attribute), otherwise); };
                                   f32 least = read(".MinScore", 0), most = read(".MaxScore", kAny);
                                   least += least > 0 ? bonus : 0;
                                   most += most > 0 ? bonus : 0;
                                   if (count < kMost && least <= score && score <= most &&
                                       (hasParts || !NeedsVictimParts(value.mHash)))
                                   {
                                       entries[count] = {position + 1, read(".Weight", 1)};
                                       total += entries[count++].mWeight;
                                   }
                                   return true;
                               });
    f32 draw = RandomUnitFloat() * total;
    for (u32 i = 0; i < count && total > 0; ++i)
    {
        if (draw <= entries[i].mWeight)
        {
            return entries[i].mNumber;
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

static NameHash GetStagePreset(const Blueprint &shot, const char *list, u32 number)
{
    return number != 0 ? GetBlueprintInt(&shot, GetIndexedAttributeName(HashName(list), number, 2), 0) : 0;
}

static const Blueprint *FindStage(NameHash preset)
{
    const Blueprint *stage = FindBlueprint(kPhaseCategory, preset);
    if (!stage && preset != 0)
    {
        ConsolePrint(u"There is no stage %08X of the bullet camera", preset);
    }
    return stage;
}

/// Creates the stages of the chosen presets. Returns false if they can't show this path.
bool BulletCam::BuildStages()
{
    DeleteStages();
    StagePresets presets = {FindStage(mStartUpPreset), FindStage(mTravelPreset), FindStage(mHitPreset)};
    AddStage(presets, presets.mStartUp);
    const bool hasStartUp = mStageCount > 0;
    mWeaponClip = hasStartUp ? GetBlueprintInt(presets.mStartUp, PhaseAttribute::kWeaponClip, 0) : 0;
    mOutroTime = 0;
    for (const Blueprint *preset : {presets.mTravel, presets.mHit})
    {
        const u32 before = mStageCount;
        AddStage(presets, preset);
        if (mStageCount == before)
        {
            continue;
        }
        mOutroTime = GetBlueprintFloat(preset, PhaseAttribute::kOutroTime, 0);
        mOutroSound = GetBlueprintInt(preset, HashName("Sound.Outro"), 0);
        if (preset == presets.mTravel && GetBlueprintBool(preset, PhaseAttribute::kIsLast, false))
        {
            mHitPreset = 0;
            break;
        }
    }
    for (u32 i = 0; i < mStageCount; ++i)
    {
        mStages[i]->Link(i > 0 ? mStages[i - 1] : nullptr, i + 1 < mStageCount ? mStages[i + 1] : nullptr);
    }
    const bool mayDropFirst = hasStartUp && mStageCount > 1;
    mDropsStartUp = mayDropFirst && mRecord && mRecord->mDropsStartUp;
    for (u32 i = 0; i < mStageCount; ++i)
    {
        if (!mStages[i]->BuildPath())
        {
            if (i != 0 || !mayDropFirst)
            {
                return false;
            }
            mDropsStartUp = true;
        }
    }
    if (mDropsStartUp) // a start-up stage that can't be shown is left out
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

/// Moves the camera to the other side of the line of flight.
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
    mChosen.mStartUp = PickStagePreset(&shot, "StartUp.", score, hasParts);
    mChosen.mTravel = PickStagePreset(&shot, "Travel.", score, hasParts);
    mChosen.mHit = PickStagePreset(&shot, "Hit.", score, hasParts);
    return TryStages(shot);
}

bool BulletCam::TryStages(const Blueprint &shot)
{
    mStartUpPreset = GetStagePreset(shot, "StartUp.", mChosen.mStartUp);
    mTravelPreset = GetStagePreset(shot, "Travel.", mChosen.mTravel);
    mHitPreset = GetStagePreset(shot, "Hit.", mChosen.mHit);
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
    constexpr char kList[] = "Sequence.";
    if (mRecord)
    {
        mChosen = mRecord->mStages;
        const Blueprint *shot = FindBlueprint(kBulletCamCategory, GetStagePreset(blueprint, kList, mChosen.mSequence));
        return shot && TryStages(*shot);
    }
    const u32 count = CountIndexedBlueprintAttributes(&blueprint, HashName(kList), 2);
    for (u32 i = 0; i < kTries && count > 0; ++i)
    {
        mChosen.mSequence = static_cast<u32>(RandomIntInRange(1, static_cast<i32>(count)));
        const Blueprint *shot = FindBlueprint(kBulletCamCategory, GetStagePreset(blueprint, kList, mChosen.mSequence));
        if (shot && ChooseStages(*shot, score))
        {
            return true;
        }
        score *= shot ? 0.5f : 1;
    }
    return false;
}
}
