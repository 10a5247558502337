#include "game/cameras/bulletcam/bullet_cam_frequency.h"

#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "game/moves/player/control_options.h"
#include "game/weapons/shot_score.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"
#include "saves/profile/player_profile.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Players can turn bullet cameras off for games with others.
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
    return FindBlueprint(kScoreCategory, kBulletCamFrequencies[GetBulletCamSetting()]);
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
        mDecayTimer = ReadValue(FrequencyAttribute::kDecayInterval, 5);
        mScore *= ReadValue(FrequencyAttribute::kDecay, 0.8f);
        mScore = mScore <= ReadValue(FrequencyAttribute::kFloor, 100) ? 0 : mScore;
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
    const f32 raised = ReadValue(FrequencyAttribute::kGain, 0) * score;
    const bool accumulates = GetBlueprintBool(GetBulletCamFrequencyPreset(), FrequencyAttribute::kAccumulates, false);
    mScore = accumulates ? mScore + raised : std::max(mScore, raised);
    mDecayTimer = ReadValue(FrequencyAttribute::kFirstDecay, 5);
    const f32 multiplier = GetBulletCamScoreMultiplier();
    f32 cooldown = 0;
    if (score >= ReadValue(FrequencyAttribute::kHighScore, 500))
    {
        mChanceScale = ReadValue(FrequencyAttribute::kHighChance, 0.5f) * multiplier;
        cooldown = ReadValue(FrequencyAttribute::kHighCooldown, 20);
    }
    else if (score >= ReadValue(FrequencyAttribute::kMediumScore, 200))
    {
        mChanceScale = ReadValue(FrequencyAttribute::kMediumChance, 0.25f) * multiplier;
        cooldown = ReadValue(FrequencyAttribute::kMediumCooldown, 10);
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
    const bool addsScore =
        GetBlueprintBool(GetBulletCamFrequencyPreset(), FrequencyAttribute::kAddsScoreToBonus, false);
    return ReadValue(FrequencyAttribute::kChooserBonus, 100) + (addsScore ? mScore : 0);
}
}
