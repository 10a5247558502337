// Fires, smoke and explosions, as the real program shows them.

#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "effects/data/effect_stores.h"
#include "effects/effects.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "game/objects/impacts.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

#include <algorithm>

namespace Kovra
{
/// The fires, and the seeds that drift outdoors.
static u32 CountLastingEffects()
{
    const Span<const PlanLamp> lamps = GetFortLamps();
    return 1 +
           u32(std::count_if(lamps.begin(), lamps.end(), [](const PlanLamp &lamp) { return IsOpenFire(lamp.mKind); }));
}

/// Returns the brightness of the last picture, over all colours.
static f64 MeasureBrightness(const Picture &picture)
{
    f64 sum = 0;
    for (size_t byte = 0; byte < picture.mBytes.size(); ++byte)
    {
        sum += byte % 4 == 3 ? 0 : picture.mBytes[byte];
    }
    return sum / f64(picture.mBytes.size());
}

static void ShowImpacts(GameDriver &game)
{
    struct Case
    {
        const char *mMaterial;
        const char *mEffect;
    };
    constexpr Case kCases[] = {{"fort_masonry", Names::kStoneImpactEffect},
                               {"fort_planks", Names::kWoodImpactEffect},
                               {"fort_iron", Names::kMetalImpactEffect},
                               {"fort_earth", Names::kEarthImpactEffect},
                               {"Body", Names::kFleshImpactEffect}};
    constexpr f32 kBeforePicture = 0.07f; // seconds
    const Vector3 place = At(-1.5f, -8, 1.2f);
    const Vector3 normal = Normalised({0.6f, -0.3f, -0.4f});
    LookAt(place + Vector3{0, -0.1f, -1.2f}, place);
    game.Wait(0.4f);
    for (const Case &impact : kCases)
    {
        const NameHash body = HashName(impact.mMaterial) == HashName("Body") ? HashName("Body") : 0;
        const u32 before = GetEffectCount();
        SpawnSurfaceDecal(place, {0, 0, 1}, normal, body, HashName(impact.mMaterial), kNoEntity);
        ASSERT_EQ(GetEffectCount(), before + 1) << impact.mMaterial;
        const EffectInstance *effect = GetEffects()[GetEffectCount() - 1];
        EXPECT_EQ(effect->GetTemplate(), FindEffectTemplate(HashName(impact.mEffect))) << impact.mMaterial;
        game.Wait(kBeforePicture, 1.0f / 60);
        Look(game, "effects_" + std::string(impact.mEffect));
        game.Wait(2, 0.2f);
    }
    SpawnEffectAt(place, normal, HashName(Names::kMuzzleSmokeEffect));
    game.Wait(kBeforePicture, 1.0f / 60);
    Look(game, "effects_MuzzleSmoke");
}

TEST(EffectsInTheFort, FiresBurnExplosionsThrowEarthAndImpactsAnswer)
{
    GameDriver game({.mWidth = 480, .mHeight = 270, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EmptyTheFort(game);
    EXPECT_EQ(GetEffectCount(), CountLastingEffects());

    const Vector3 brazier = At(13.6f, -38.4f, 1.25f);
    LookAt(brazier + Vector3{1.2f, -0.5f, -2.6f}, brazier + kWorldUp * 0.5f);
    game.Wait(1);
    Look(game, "effects_brazier");

    ASSERT_TRUE(game.Run("Render.Enable.CSM 0")); // a flash shows best in the shade
    const Vector3 ground = At(-0.5f, -3, 0);
    LookAt(At(-2.5f, -10.5f, 1.7f), ground + kWorldUp * 1.6f);
    game.Wait(0.5f);
    const f64 before = MeasureBrightness(Look(game, "effects_before"));
    SpawnEffectAt(ground, kWorldUp, HashName(Names::kExplosionEffect));
    EXPECT_EQ(GetEffectCount(), CountLastingEffects() + 1);
    EXPECT_GT(MeasureBrightness(Look(game, "effects_explosion_1")), 1.03 * before);
    u32 picture = 2;
    for (const f32 seconds : {0.1f, 0.25f, 0.6f, 1.5f})
    {
        game.Wait(seconds, 1.0f / 60);
        Look(game, "effects_explosion_" + std::to_string(picture++));
    }
    game.Wait(5, 0.2f);
    EXPECT_EQ(GetEffectCount(), CountLastingEffects());
    ShowImpacts(game);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
