#include "frontend/hud/shot_scores.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/match/hud_events.h"
#include "game/characters/game_statistics.h"
#include "game/characters/kill_report.h"
#include "game/moves/player/tagging.h"
#include "game/weapons/shot_score.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
static constexpr u32 kMostRewards = 8;
static constexpr f32 kRewardTime = 3;   // seconds
static constexpr u32 kMostVictims = 12; // per frame: as many as can play

namespace
{
struct ScoreDisplay
{
    ShotScoreRecord mShot;
    // Parts of the shot's score. The points for bullets are known only after they have hit.
    f32 mKillPoints = 0;
    u32 mBulletPoints = 0;
    u32 mDistancePoints = 0; // for the shot, in modes that are won by distance
    struct
    {
        EntityId mPlayer, mHelper;
    } mVictims[kMostVictims] = {}; // players who haven't been told yet how much the shot scored
    u32 mVictimCount = 0;
    bool mIsShown = false;
};

struct RewardDisplay
{
    Reward mWaiting[kMostRewards];
    u32 mCount = 0;
    Reward mShown;
    f32 mTimeLeft = 0; // seconds
    bool mIsNew = false;
};
}
static ScoreDisplay sDisplay;
static RewardDisplay sRewards; // kept from level to level: the last shot often earns one

void ResetShotScoreState()
{
    sDisplay = {};
}

/// Returns another player who had marked the victim, or kNoEntity.
static EntityId FindHelper(EntityId victim)
{
    const TagMarker *marker = FindTagMarker(victim);
    return marker && marker->mIsRemote ? marker->mTagger : kNoEntity;
}

static void UpdateScore()
{
    ShotScoreRecord &shot = sDisplay.mShot;
    sDisplay.mBulletPoints = std::max(sDisplay.mBulletPoints, GetShotPoints(shot.mShot)); // soon forgotten
    shot.mScore = sDisplay.mKillPoints + static_cast<f32>(sDisplay.mBulletPoints);
    for (u32 i = 0; i < sDisplay.mVictimCount; ++i)
    {
        SendHudEvent(shot, sDisplay.mVictims[i].mPlayer, sDisplay.mVictims[i].mHelper);
    }
    sDisplay.mVictimCount = 0;
}

void ShowKill(const KillReport &report)
{
    constexpr f32 kShownTime = 2.5f; // it hides those who come next
    if (!report.mIsCharacterOrVehicle)
    {
        return;
    }
    ShotScoreRecord &shot = sDisplay.mShot;
    const bool hitsHead = (report.mFlags & KillReport::HitHead) != 0;
    const bool isExplosion = (report.mFlags & KillReport::WasExplosion) != 0;
    if (shot.mTimeLeft <= 0 || shot.mShot != report.mShot || report.mShot == 0) // melee kills have no shot number
    {
        UpdateScore(); // tells earlier victims of this frame their shot's score before it is replaced
        shot = {.mShot = report.mShot, .mHitsHead = hitsHead, .mIsExplosion = isExplosion};
        sDisplay.mKillPoints = 0;
        sDisplay.mBulletPoints = 0;
        sDisplay.mDistancePoints = 0;
    }
    sDisplay.mKillPoints += report.GetScore();
    (report.IsKill() ? shot.mKillCount : shot.mDownCount) += 1;
    const f32 distancePoints = report.mFlags & KillReport::Scoped ? GetDistancePoints(report.mDistance) : 0;
    sDisplay.mDistancePoints += static_cast<u32>(std::ceil(distancePoints));
    shot.mDistance = std::max(shot.mDistance, report.mDistance);
    shot.mHitsHead &= hitsHead; // true only if all hits were headshots
    shot.mIsExplosion &= isExplosion;
    shot.mTimeLeft = kShownTime;
    if (report.mVictimPlayer != kNoEntity && sDisplay.mVictimCount < std::size(sDisplay.mVictims))
    {
        sDisplay.mVictims[sDisplay.mVictimCount++] = {report.mVictimPlayer, FindHelper(report.mVictim)};
    }
}

bool QueueReward(const Reward &reward)
{
    if (sRewards.mCount == kMostRewards)
    {
        return false;
    }
    sRewards.mWaiting[sRewards.mCount++] = reward;
    return true;
}

void EndShownReward()
{
    constexpr f32 kReadingTime = 1; // seconds
    if (sRewards.mTimeLeft > kRewardTime - kReadingTime && sRewards.mCount < kMostRewards)
    {
        std::copy_backward(
            sRewards.mWaiting, sRewards.mWaiting + sRewards.mCount, sRewards.mWaiting + sRewards.mCount + 1);
        sRewards.mWaiting[0] = sRewards.mShown;
        ++sRewards.mCount;
    }
    sRewards.mTimeLeft = 0;
}

static void ShowNextReward()
{
    sRewards.mShown = sRewards.mWaiting[0];
    std::copy(sRewards.mWaiting + 1, sRewards.mWaiting + sRewards.mCount, sRewards.mWaiting);
    --sRewards.mCount;
    sRewards.mTimeLeft = kRewardTime;
    sRewards.mIsNew = true;
    if (sRewards.mShown.mIsWon)
    {
        PlaySound({.mEvent = FindSoundEvent(gHUDTuning.mDoneObjectiveSound)});
    }
}

void UpdateShotScores(f32 time, f32 realTime, bool isSeen)
{
    if (sDisplay.mShot.mTimeLeft > 0)
    {
        UpdateScore();
    }
    if (!isSeen) // the bullet camera shows the score itself
    {
        return;
    }
    sDisplay.mShot.mTimeLeft = std::max(sDisplay.mShot.mTimeLeft - time, 0.0f);
    sRewards.mTimeLeft = std::max(sRewards.mTimeLeft - (time > 0 ? realTime : 0), 0.0f);
    if (sRewards.mTimeLeft <= 0 && sDisplay.mShot.mTimeLeft <= 0 && sRewards.mCount > 0)
    {
        ShowNextReward();
    }
    sDisplay.mIsShown = sDisplay.mShot.mTimeLeft > 0 && sRewards.mTimeLeft <= 0;
}

bool IsScoreShown()
{
    return sDisplay.mIsShown || sRewards.mTimeLeft > 0;
}

void FormatShotScoreString(const ShotScoreRecord &record, char16_t (&outText)[128])
{
    outText[0] = 0;
    if (record.mKillCount == 0 && record.mDownCount == 0)
    {
        return;
    }
    const bool areSeveral = record.mKillCount > 1;
    const char *kind = record.mKillCount == 0 ? "Shot.Down"
                       : record.mIsExplosion  ? (areSeveral ? "Shot.SeveralExplosion" : "Shot.Explosion")
                       : record.mHitsHead     ? (areSeveral ? "Shot.SeveralHead" : "Shot.Head")
                                              : (areSeveral ? "Shot.Several" : "Shot.Kill");
    char16_t what[64];
    FormatWideString(what, std::size(what), GetMenuText(kind), record.mKillCount);
    constexpr f32 kFarthest = 99999;
    const bool hasDistance = record.mDistance > 0 && record.mDistance < kFarthest && !record.mIsExplosion;
    if (hasDistance)
    {
        FormatWideString(outText, std::size(outText), u"%s, %'.1f m", what, record.mDistance);
    }
    else
    {
        FormatWideString(outText, std::size(outText), u"%s", what);
    }
}

// Console commands for the pages

static bool PrintShot(i32, bool noArgument)
{
    char16_t text[128];
    FormatShotScoreString(sDisplay.mShot, text);
    return noArgument || ConsolePrintLine(sDisplay.mIsShown ? text : u"");
}

static bool PrintScore(i32, bool noArgument)
{
    constexpr f32 kStep = 5;
    const bool isDistanceCounted = IsAdversarialGame() && IsDistanceKingGameType(gGameSettings.mMode);
    const u32 score = isDistanceCounted ? sDisplay.mDistancePoints
                                        : static_cast<u32>(std::nearbyint(sDisplay.mShot.mScore / kStep) * kStep);
    return noArgument || (sDisplay.mIsShown && score > 0 ? ConsolePrint(u"+%u", score) : ConsolePrintLine(u""));
}

static bool PrintRewardName(i32 place, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const char16_t *name = FindText(HashName(Names::kMenuTexts), sRewards.mShown.mName);
    return place == 0 && ConsolePrintLine(name ? name : u"");
}

static bool PrintRewardProgress(i32 place, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const Reward &reward = sRewards.mShown;
    sRewards.mIsNew = sRewards.mIsNew && place != 0;
    if (place == 0 && reward.mIsWon)
    {
        return ConsolePrintLine(GetMenuText("Achievement.Won"));
    }
    return place == 0 &&
           (reward.mIsFraction
                ? ConsolePrint(u"%'.1f / %'.1f", reward.mValue, reward.mTarget)
                : ConsolePrint(u"%u / %u", static_cast<u32>(reward.mValue), static_cast<u32>(reward.mTarget)));
}

void RegisterShotScores()
{
    ResetShotScoreState();
    sRewards = {};
    RegisterBoolVariable(u"DV2.HUD.DisplayShotScore", &sDisplay.mIsShown);
    RegisterUnsignedCommand(u"DV2.HUD.RenderShotScoreString", PrintShot);
    RegisterUnsignedCommand(u"DV2.HUD.RenderShotScore", PrintScore);
    RegisterCommand(u"DV2.HUD.RenderRewardPopup", [] { return ConsolePrint(u"%d", sRewards.mTimeLeft > 0); });
    RegisterCommand(u"DV2.HUD.UpdateRewardPopup", [] { return ConsolePrint(u"%d", sRewards.mIsNew); });
    RegisterUnsignedCommand(u"DV2.HUD.PopulateRewardPopupName", PrintRewardName);
    RegisterUnsignedCommand(u"DV2.HUD.PopulateRewardPopupProgress", PrintRewardProgress);
}
}
