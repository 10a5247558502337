#include "frontend/online/setting_names.h"

#include "core/console/registry.h"
#include "core/text/format.h"
#include "play/game_settings.h"

#include <iterator>

namespace Kovra
{
namespace
{
using Rules = GameRuleOptions;

struct RuleName
{
    const char16_t *mName;
    bool Rules::*mRule;
    bool mIsAskedInGame = false;
};

struct NumberName
{
    const char16_t *mName;
    i32 &(*mGet)(HostSettings &);
    i32 mMinimum;
    i32 mMaximum;
};

constexpr RuleName kRules[] = {
    {u"BulletCam", &Rules::mBulletCam, true},
    {u"DeathCam", &Rules::mDeathCam, true},
    {u"ShowPlayersKiller", &Rules::mShowsPlayersKiller, true},
    {u"SpectatorCam", &Rules::mSpectatorCam, true},
    {u"SniperRifles", &Rules::mSniperRifles},
    {u"SMGs", &Rules::mSubMachineGuns},
    {u"Pistols", &Rules::mPistols},
    {u"Items", &Rules::mItems},
    {u"Grenades", &Rules::mItems},
    {u"TripMines", &Rules::mTripMines},
    {u"LandMines", &Rules::mLandMines},
    {u"TNT", &Rules::mExplosives},
    {u"AimAssist", &Rules::mAimAssist, true},
    {u"BulletDrop", &Rules::mBulletDrop, true},
    {u"BulletTrails", &Rules::mBulletTrails, true},
    {u"ForceRespawn", &Rules::mForcesRespawn, true},
    {u"FriendlyFire", &Rules::mFriendlyFire, true},
    {u"InfinitePistolAmmo", &Rules::mInfinitePistolAmmo, true},
    {u"OneShotKills", &Rules::mOneShotKills, true},
    {u"HeadShotsOnly", &Rules::mHeadShotsOnly, true},
    {u"SingleBulletReload", &Rules::mSingleBulletReload, true},
    {u"SniperScopeGlint", &Rules::mScopeGlint, true},
    {u"Tagging", &Rules::mTagging, true},
    {u"ZoomOutToReload", &Rules::mZoomsOutToReload, true},
    {u"AutoBalanceTeams", &Rules::mBalancesTeams},
    {u"UndeadGametype", &Rules::mIsUndeadGame, true},
    {u"SuddenDeath", &Rules::mSuddenDeath},
    {u"UseSimulatedPlayerNumber", &Rules::mUsesSimulatedPlayers},
    {u"FixedFlags", &Rules::mHasFixedFlags},
};

/// Console variables are signed. The variable's range keeps the unsigned field from becoming negative.
template <auto kField>
i32 &GetField(HostSettings &settings)
{
    return reinterpret_cast<i32 &>(settings.*kField);
}
template <auto kField>
i32 &GetRule(HostSettings &settings)
{
    return settings.mOptions.*kField;
}
template <auto kField>
i32 &GetDomination(HostSettings &settings)
{
    return settings.mDomination.*kField;
}

constexpr NumberName kNumbers[] = {
    {u"MaxPlayers", GetField<&HostSettings::mMaximumPlayerCount>, 2, 12},
    {u"WindStrength", GetRule<&Rules::mWindStrength>, 0, 3},
    {u"SimulatedPlayerNumber", GetRule<&Rules::mSimulatedPlayers>, 0, 4},
    {u"TimeLimitMins", GetField<&HostSettings::mMatchTimeLimit>, 0, 60},
    {u"ScoreLimit", GetRule<&Rules::mScoreLimit>, 0, 9999},
    {u"RespawnTimeSecs", GetRule<&Rules::mRespawnTime>, 2, 30},
    {u"WarmupTimeSecs", GetRule<&Rules::mWarmupTime>, 0, 30},
    {u"DominationZoneMaxScore", GetDomination<&DominationRules::mMaximumScore>, 0, 8000},
    {u"DominationZoneMaxActiveTime", GetDomination<&DominationRules::mActiveTime>, 0, 600},
    {u"DominationZoneRespawnDelay", GetDomination<&DominationRules::mRespawnDelay>, 0, 30},
    {u"DominationTotalDominationEnabled", GetDomination<&DominationRules::mHasTotalDomination>, 0, 1},
    {u"DominationResetTimeout", GetDomination<&DominationRules::mResetTime>, 0, 60},
    {u"DominationCaptureTime", GetDomination<&DominationRules::mCaptureTime>, 0, 60},
};

class PrefixedName
{
public:
    PrefixedName(const char16_t *prefix, const char16_t *name)
    {
        FormatWideString(mText, std::size(mText), u"%s%s", prefix, name);
    }
    operator const char16_t *() const { return mText; }

private:
    char16_t mText[64];
};
}

void RegisterGameSettingsVariables(HostSettings &settings, const char16_t *prefix)
{
    for (const RuleName &rule : kRules)
    {
        RegisterBoolVariable(PrefixedName(prefix, rule.mName), &(settings.mOptions.*rule.mRule));
    }
    for (const NumberName &number : kNumbers)
    {
        RegisterIntVariable(
            PrefixedName(prefix, number.mName), &number.mGet(settings), number.mMinimum, number.mMaximum);
    }
    RegisterStringVariable(PrefixedName(prefix, u"LobbyName"), settings.mLobbyName, HostSettings::kTextSize);
    RegisterStringVariable(PrefixedName(prefix, u"LobbyPassword"), settings.mPassword, HostSettings::kTextSize)
        ->mSecret = true;
}

void RegisterStoredGameSettingsVariables(HostSettings &settings, const char16_t *prefix)
{
    for (const RuleName &rule : kRules)
    {
        if (rule.mIsAskedInGame)
        {
            RegisterBoolVariable(PrefixedName(prefix, rule.mName), &(settings.mOptions.*rule.mRule));
        }
    }
}
}
