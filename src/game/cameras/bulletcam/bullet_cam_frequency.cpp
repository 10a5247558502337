#include "game/cameras/bulletcam/bullet_cam_frequency.h"

#include "game/moves/player/control_options.h"
#include "online/profile/player_profile.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr NameHash kCategory = 1924005583;

namespace Attribute
{
constexpr NameHash kChooserBonus = 3670404617;
constexpr NameHash kAddsScoreToBonus = 1162316666;
constexpr NameHash kGain = 3840274754; // of the least score, for each point of a started one
constexpr NameHash kAccumulates = 140892340;
constexpr NameHash kFirstDecay = 2468884429; // seconds
constexpr NameHash kHighScore = 2930908314, kHighChance = 316183773, kHighCooldown = 315667894;
constexpr NameHash kMediumScore = 2058616182, kMediumChance = 1949866169, kMediumCooldown = 3738343058;
constexpr NameHash kDecay = 1279787633;
constexpr NameHash kDecayInterval = 1175240600; // seconds
constexpr NameHash kFloor = 2885069325;         // what decays to it is gone
}
}

/// He may want none while others play with him.
static bool AreWantedInThisGame()
{
    const GamePreferences &options = gPlayerProfile.mOptions;
    return !IsMultiplayerGame() ||
           (IsAdversarialGame() ? options.mHasAdversarialBulletCams : options.mHasCoopBulletCams);
}

i32 GetBulletCamSetting()
{
    if (!AreWantedInThisGame())
    {
        return 0;
    }
    return static_cast<i32>(std::lround(std::clamp(gControlOptions.mBulletCams, 0.0f, 1.0f) * 4));
}

static const Blueprint *GetBulletCamFrequencyPreset()
{
    constexpr NameHash kPresets[] = {594089784, 594089784, 628413434, 1371397027, 229693640};
    return FindBlueprint(kCategory, kPresets[GetBulletCamSetting()]);
}

static f32 ReadValue(NameHash attribute, f32 otherwise)
{
    return GetBlueprintFloat(GetBulletCamFrequencyPreset(), attribute, otherwise);
}

void BulletCamFrequency::Update(f32 time)
{
    if (const i32 setting = GetBulletCamSetting(); mSetting != setting)
    {
        *this = {};
        mSetting = setting;
    }
    mDecayTimer -= time;
    if (mScore > 0 && mDecayTimer <= 0)
    {
        mDecayTimer = ReadValue(Attribute::kDecayInterval, 5);
        mScore *= ReadValue(Attribute::kDecay, 0.8f);
        mScore = mScore <= ReadValue(Attribute::kFloor, 100) ? 0 : mScore;
    }
    mCooldownElapsed += time;
    if (mCooldownElapsed >= mCooldown)
    {
        mCooldownElapsed = mCooldown = 0;
        mChanceScale = 1;
    }
}

void BulletCamFrequency::UpdateBulletCamFrequency(f32 score)
{
    const f32 raised = ReadValue(Attribute::kGain, 0) * score;
    const bool accumulates = GetBlueprintBool(GetBulletCamFrequencyPreset(), Attribute::kAccumulates, false);
    mScore = accumulates ? mScore + raised : std::max(mScore, raised);
    mDecayTimer = ReadValue(Attribute::kFirstDecay, 5);
    const f32 multiplier = GetBulletCamScoreMultiplier();
    f32 cooldown = 0;
    if (score >= ReadValue(Attribute::kHighScore, 500))
    {
        mChanceScale = ReadValue(Attribute::kHighChance, 0.5f) * multiplier;
        cooldown = ReadValue(Attribute::kHighCooldown, 20);
    }
    else if (score >= ReadValue(Attribute::kMediumScore, 200))
    {
        mChanceScale = ReadValue(Attribute::kMediumChance, 0.25f) * multiplier;
        cooldown = ReadValue(Attribute::kMediumCooldown, 10);
    }
    else
    {
        return;
    }
    mCooldown = cooldown + (mCooldown - mCooldownElapsed);
    mCooldownElapsed = 0;
}

f32 BulletCamFrequency::GetBulletCamScoreMultiplier() const
{
    if (mCooldownElapsed >= mCooldown)
    {
        return 1;
    }
    const f32 part = mCooldownElapsed / mCooldown;
    return mChanceScale + part * part * (1 - mChanceScale);
}

f32 BulletCamFrequency::GetChooserBonus() const
{
    const bool addsScore = GetBlueprintBool(GetBulletCamFrequencyPreset(), Attribute::kAddsScoreToBonus, false);
    return ReadValue(Attribute::kChooserBonus, 100) + (addsScore ? mScore : 0);
}
}
