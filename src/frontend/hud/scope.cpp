#include "frontend/hud/scope.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/time/frame_timer.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/hud/hud_pages.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/player_hud.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kLongestRange = 999;

static f32 sAmmoTime, sStanceTime; // seconds left
static f32 sRange = -1;

void ShowScopeAmmo(bool isClipLow)
{
    gHUD.mShowsScopeAmmo = true;
    sAmmoTime = gHUDTuning.mScopeTime;
    if (!isClipLow && gHUD.mShowsScopeStance)
    {
        sStanceTime = gHUDTuning.mScopeTime;
    }
}

void MarkScopeRaised()
{
    gHUD.mShowsScopeStance = true;
    sStanceTime = gHUDTuning.mScopeTime;
    ShowScopeAmmo(true);
}

void ResetScopeDisplay()
{
    gHUD.mShowsScopeAmmo = gHUD.mShowsScopeStance = false;
    sAmmoTime = sStanceTime = 0;
    sRange = -1;
}

/// Measures the distance to what the player looks at and focuses on it. Beyond kLongestRange it finds nothing.
static void LookAtWhatIsAhead(const char *instrument)
{
    const PlayerHUD *hud = GetPlayerHUD();
    RayQuery query;
    query.mStart = GetCurrentView().mPosition;
    query.mDirection = GetCurrentView().mOrientation.GetForward();
    query.mLength = kLongestRange;
    query.mIgnoredEntity = hud ? hud->GetOwnerId() : kNoEntity;
    RayHit hit;
    sRange = hud && CastRay(query, hit) ? hit.mDistance : -1;
    FocusScreen(instrument, sRange < 0 ? kLongestRange : sRange, gFrameTimer.mScaledFrameTime);
}

/// Called in each frame while the page is open.
static void CountDown(f32 &time, bool &isShown)
{
    if (time >= 0)
    {
        time -= gFrameTimer.mScaledFrameTime;
        isShown = isShown && time >= 0;
    }
}

static bool ScopeOnInit()
{
    SetInScope(true);
    MarkScopeRaised();
    return true;
}

static bool ScopeOnUpdate()
{
    LookAtWhatIsAhead(kScopeFocus);
    CountDown(sAmmoTime, gHUD.mShowsScopeAmmo);
    CountDown(sStanceTime, gHUD.mShowsScopeStance);
    return true;
}

static bool ScopeOnDeInit()
{
    SetInScope(false);
    EndScreenFocus();
    return true;
}

static bool BinocularsOnInit()
{
    SetLookingThroughBinoculars(true);
    return true;
}

static bool BinocularsOnUpdate()
{
    LookAtWhatIsAhead(kBinocularFocus);
    return true;
}

static bool BinocularsOnDeInit()
{
    SetLookingThroughBinoculars(false);
    EndScreenFocus();
    return true;
}

static bool PrintRange()
{
    return sRange < 0 ? ConsolePrintLine(u"\u2013") : ConsolePrint(u"%d m", static_cast<i32>(sRange + 0.5f));
}

static bool PrintWind()
{
    return ConsolePrint(u"%'.1f m/s", std::fabs(gHUD.mCrosswind));
}

void RegisterScopeCommands()
{
    RegisterCommand(u"HUD.Scope.PopulateWind", PrintWind);
    RegisterCommand(u"HUD.Scope.OnInit", ScopeOnInit);
    RegisterCommand(u"HUD.Scope.OnUpdate", ScopeOnUpdate);
    RegisterCommand(u"HUD.Scope.OnDeInit", ScopeOnDeInit);
    RegisterCommand(u"HUD.Scope.PopulateRange", PrintRange);
}

void RegisterBinocularCommands()
{
    RegisterCommand(u"HUD.Binoculars.OnInit", BinocularsOnInit);
    RegisterCommand(u"HUD.Binoculars.OnUpdate", BinocularsOnUpdate);
    RegisterCommand(u"HUD.Binoculars.OnDeInit", BinocularsOnDeInit);
}
}
