#include "game/objects/wind.h"

#include "effects/world/affectors.h"
#include "game/characters/characters.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
bool IsWindEnabled()
{
    if (gGameSettings.mOptions.mWindStrength == 0)
    {
        return false;
    }
    const Blueprint *rules = GetGameRulesBlueprint();
    return IsAdversarialGame() || (rules && GetBlueprintBool(rules, BallisticRule::kWind, true));
}

Vector3 GetWindVector()
{
    return GetAffectorState().mWind;
}
}
