#include "frontend/hud/hud_effects.h"

#include "core/maths/scalar.h"
#include "entity/messages/system_messages.h"
#include "frontend/hud/hud_character.h"
#include "frontend/hud/hud_state.h"
#include "game/cameras/view_driver.h"
#include "game/characters/actor_attributes.h"
#include "game/moves/player/player_object.h"
#include "render/core/options.h"
#include "render/core/stereo.h"
#include "render/core/view.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/layers/focus_layers.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr u32 kStackKey = 2;
static constexpr NameHash kLowHealth = HashName(Names::kLowHealthPicture);
static constexpr NameHash kDowned = HashName(kDownedPicture);
static constexpr NameHash kSplatter = HashName(kSplatterPicture);
static constexpr NameHash kFocus = HashName(kFocusPicture);
static constexpr NameHash kZoom = HashName(kZoomPicture);
static constexpr NameHash kNarrow = HashName(kNarrowPicture);
static constexpr NameHash kPale = HashName(kPalePicture);

static ScreenEffectStack *sStack;
static f32 sFocusDistance; // metres; 0: the player has only just raised the scope
static f32 sLastFov;
static NameHash sBulletPicture;
static f32 sBulletPictureOutTime;

bool StartScreenEffect(NameHash set, f32 intensity, f32 fadeTime)
{
    return set != 0 && sStack && sStack->StartScreenEffectSet(set, intensity, fadeTime);
}

void FlashScreenEffect(NameHash set, f32 seconds)
{
    if (StartScreenEffect(set, 1, 0))
    {
        sStack->Update(0);
        StartScreenEffect(set, 0, seconds);
    }
}

/// Sets the effect's strength. Doesn't restart an effect that is off and stays off.
static void KeepScreenEffect(NameHash set, f32 intensity, f32 fadeTime)
{
    if (sStack && (intensity > 0 || sStack->GetWeight(set) > 0))
    {
        StartScreenEffect(set, intensity, fadeTime);
    }
}

void UpdateHealthEffects(const HUDCharacter &character, f32 seconds)
{
    constexpr f32 kThreshold = 0.4f; // share of full health
    constexpr f32 kFadeTime = 0.4f;
    const bool isHisView = !IsBulletCamActive();
    KeepScreenEffect(kNarrow, isHisView ? 1 - character.mBreath.mSightWidth : 0, 0);
    KeepScreenEffect(kPale, isHisView ? 1 - character.mBreath.mSightColour : 0, 0);
    if (!isHisView)
    {
        KeepScreenEffect(kSplatter, gHUD.mSplatter, 0);
        gHUD.mSplatter = std::max(gHUD.mSplatter - seconds, 0.0f);
        return;
    }
    gHUD.mSplatter = 0;
    KeepScreenEffect(kSplatter, 0, 0);
    const bool seesScene = SeesCutscene(); // the player isn't looking through his own eyes
    const bool isWeak = gHUD.mShowsLowHealth && !seesScene;
    KeepScreenEffect(kLowHealth, isWeak ? ClampToUnit(1 - gHUD.mHealth / kThreshold) : 0, kFadeTime);
    const bool isDowned = character.mPosture == Posture::Down && character.mHealth > 0 && !seesScene;
    KeepScreenEffect(kDowned, isDowned ? 1 : 0, kFadeTime);
}

// Bullet cameras

void StartBulletPicture(const Blueprint &camera)
{
    sBulletPicture = GetBlueprintInt(&camera, BulletPictureAttribute::kSet, 0);
    sBulletPictureOutTime = GetBlueprintFloat(&camera, BulletPictureAttribute::kOutTime, 0);
    StartScreenEffect(sBulletPicture,
                      GetBlueprintFloat(&camera, BulletPictureAttribute::kStrength, 0),
                      GetBlueprintFloat(&camera, BulletPictureAttribute::kInTime, 0));
}

void SplatterScreen()
{
    gHUD.mSplatter = 1;
}

void EndBulletPicture()
{
    StartScreenEffect(std::exchange(sBulletPicture, 0), 0, sBulletPictureOutTime);
}

// Scopes

static void SetScreenEffectFocusDepths(NameHash name, const Vector4 &depths)
{
    if (const ScreenEffectSet *set = FindScreenEffectSet(name))
    {
        for (ScreenEffectLayer *layer : set->mLayers)
        {
            if (layer->GetTypeId() == EffectLayerType::DepthOfField)
            {
                static_cast<DepthOfFieldLayer *>(layer)->mFocalDistances = depths;
            }
        }
    }
}

/// Blurs the picture more the faster the view zooms.
static void ShowZoom(f32 seconds)
{
    constexpr f32 kFullRate = 4; // ln(fov) per second for the full blur
    const f32 fov = GetCurrentView().mVertical.mTangent;
    const f32 change = sLastFov > 0 && seconds > 0 ? std::abs(std::log(fov / sLastFov)) / seconds : 0;
    sLastFov = fov;
    KeepScreenEffect(kZoom, ClampToUnit(change / kFullRate), 0);
}

void FocusScreen(const char *instrument, f32 distance, f32 seconds)
{
    AllowStereo(gGraphicsOptions.mUseStereoWhenScoped);
    constexpr f32 kRate = 8; // per second
    const f32 share = sFocusDistance > 0 ? 1 - std::exp(-kRate * seconds) : 1;
    sFocusDistance += (distance - sFocusDistance) * share;
    const Blueprint *data = FindBlueprint(kPlayerCategory, HashName(instrument));
    const auto findDepth = [data](u32 index, f32 otherwise)
    { return sFocusDistance + GetBlueprintFloat(data, HashName(kFocusDepths[index]), otherwise); };
    SetScreenEffectFocusDepths(kFocus, {findDepth(0, -9999.9f), findDepth(1, -10), findDepth(2, 20), findDepth(3, 50)});
    StartScreenEffect(kFocus, 1, 0);
    ShowZoom(seconds);
}

void EndScreenFocus()
{
    AllowStereo(true);
    sFocusDistance = sLastFov = 0;
    if (sStack)
    {
        StartScreenEffect(kFocus, 0, 0);
        StartScreenEffect(kZoom, 0, 0);
        sStack->Update(0);
    }
}

// Start and end

/// Lets levels start and end effect sets by message.
static bool HandleEffectMessage(const EntityMessage &message)
{
    if (const auto *effect = message.GetPayload<EffectSetPayload>())
    {
        StartScreenEffectSetInCurrentStack(effect->mName, effect->mStrength, effect->mTime);
    }
    return true;
}

void StartHUDEffects()
{
    sStack = CreateScreenEffectStack(kStackKey);
    SetEngineMessageHandler(MessageId::RunMenuAction, HandleEffectMessage);
}

void ClearHUDEffects()
{
    sFocusDistance = sLastFov = 0;
    if (sStack)
    {
        sStack->Clear();
    }
}

void ShutdownHUDEffects()
{
    DestroyScreenEffectStack(std::exchange(sStack, nullptr));
}
}
